import { useVirtualizer, type VirtualItem, type Virtualizer } from '@tanstack/vue-virtual'
import { computed, nextTick, watch } from 'vue'
import { useReaderPlace } from './readerPlaces'

type RowKey = string | number
type List = Virtualizer<HTMLElement, Element>

interface Place {
  /** How far the list is scrolled. */
  offset: number
  /** Those near the screen, as they lie there. */
  rows: VirtualItem[]
}

/** A row, and how far the list is scrolled while the row rests in its place on the screen. */
interface Held {
  key: RowKey | undefined
  offset: number
}

interface RowsOptions {
  keys: () => readonly RowKey[]
  /** A guess; rows are measured once they are drawn. */
  rowHeight: () => number
  viewport: () => HTMLElement | null
  headerHeight: () => number
}

/** Keeps a row that is scrolled to clear of the app bar. */
const APP_BAR_CLEARANCE = 56

/**
 * The rows of a long list near the screen. The one that is being read stays where it is on the screen,
 * whatever comes, goes or grows above it, and the reader finds it there when they return to the page.
 * At the top of the list nothing is held, so that a new first row is seen.
 */
export function useRows({ keys, rowHeight, viewport, headerHeight }: RowsOptions) {
  let drawn: VirtualItem[] = []
  let left: Place | undefined
  let isMoving = false
  /** The row that the list was last moved to. */
  let reached: Held | undefined

  const placeAt = (offset = 0): Place | undefined =>
    offset > 0 ? { offset, rows: drawn } : undefined

  useReaderPlace<Place | undefined>(
    'list',
    // A page that is left before its rows are there keeps the place that it was to return to.
    () => left ?? placeAt(viewport()?.scrollTop),
    (place) => {
      left = place
      drawn = []
      viewport()?.scrollTo({ top: 0, behavior: 'instant' })
    },
  )

  const virtualizer = useVirtualizer(
    computed(() => {
      const [rowKeys, estimate] = [keys(), rowHeight()]
      return {
        count: rowKeys.length,
        getItemKey: (index: number) => rowKeys[index] ?? index,
        estimateSize: () => estimate,
        // By their sizes the list lies as it did when it was left.
        initialMeasurementsCache: left?.rows,
        getScrollElement: viewport,
        paddingStart: headerHeight(),
        scrollPaddingStart: APP_BAR_CLEARANCE,
        overscan: 4,
      }
    }),
  )

  /** The row that the list was moved to, or else the one under the pointer. */
  function isChosen({ key, index }: VirtualItem, offset: number): boolean {
    if (reached && Math.abs(reached.offset - offset) < 1) return key === reached.key
    return !!viewport()?.querySelector(`.row[data-index="${index}"]:hover`)
  }

  /** A row's old and new place: by its lower edge, since the heading of its day comes and goes above it. */
  function findAgain({ offset, rows }: Place, list: List): Held | undefined {
    const visible = rows.filter(({ end }) => end > offset)
    const chosen = visible.filter((row) => isChosen(row, offset))
    for (const { key, index, end } of [...chosen, ...visible]) {
      const place = keys()[index] === key ? index : keys().indexOf(key as RowKey)
      const row = list.measurementsCache[place]
      if (row) return { key: key as RowKey, offset: Math.max(0, offset + row.end - end) }
    }
    return undefined
  }

  /** What the reader looks at, and how far the list has to be scrolled for them to see it there. */
  function whatToHold(list: List): Held | undefined {
    const offset = list.scrollOffset ?? 0
    // Whoever scrolls before their place is there again has moved on.
    if (offset > 0 && drawn.length > 0) left = undefined
    const place = left ?? placeAt(offset)
    return place && findAgain(place, list)
  }

  function hold(list: List): void {
    // Measures the rows.
    list.getTotalSize()
    const held = isMoving ? undefined : whatToHold(list)
    if (held && held.offset !== list.scrollOffset) {
      // The same row until the reader scrolls: those around it are drawn empty at first.
      if (left || held.key === reached?.key) reached = held
      left = undefined
      list.scrollOffset = held.offset
      // The page is not yet as high as the list.
      void nextTick(() => viewport()?.scrollTo({ top: held.offset, behavior: 'instant' }))
    }
    drawn = list.getVirtualItems()
  }

  virtualizer.value.shouldAdjustScrollPositionOnItemSizeChange = ({ start }, _change, list) =>
    isMoving && start < (list.scrollOffset ?? 0)
  watch(virtualizer, hold)

  function scrollToRow(index: number): void {
    const list = virtualizer.value
    const key = keys()[index]
    // Until the list has arrived, its own measuring leads it there.
    isMoving = true
    const onSettled = () => {
      isMoving = false
      reached = { key, offset: list.scrollOffset ?? 0 }
    }
    const { end = 0 } = list.measurementsCache[index] ?? {}
    // With its heading, unless large type leaves no room for both.
    if (index === 0 && end <= (list.scrollRect?.height ?? 0)) list.scrollToOffset(0, { onSettled })
    else list.scrollToIndex(index, { onSettled })
  }

  /** The last row within one screen below or, with -1, above another, so that none is passed unseen. */
  function rowAPageFrom(index: number, direction: 1 | -1): number {
    const list = virtualizer.value
    const page = (list.scrollRect?.height ?? 0) - APP_BAR_CLEARANCE
    const offset = (list.measurementsCache[index]?.start ?? 0) + direction * page
    const { index: found = index, start = 0 } = list.getVirtualItemForOffset(offset) ?? {}
    const reached = direction < 0 && start < offset ? found + 1 : found
    // One that fills the screen holds nobody.
    return reached === index ? index + direction : reached
  }

  return { virtualizer, scrollToRow, rowAPageFrom }
}
