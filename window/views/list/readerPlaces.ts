import { locked } from '@window/services/lock'
import { useMainStore } from '@window/services/mainStore'
import { computed, watch } from 'vue'
import { useRoute, type RouteLocation } from 'vue-router'

const KEPT_PLACES = 'rideva_reader_places'
const MOST_PLACES = 100

/** What a page shows of the reader's place. */
type Part = 'list' | 'rows' | 'entry' | 'month' | 'search'
type Address = Pick<RouteLocation, 'path' | 'query'>

let known: Map<string, unknown> | undefined

function places(): Map<string, unknown> {
  if (!known) {
    known = new Map(JSON.parse(sessionStorage.getItem(KEPT_PLACES) ?? '[]'))
    sessionStorage.removeItem(KEPT_PLACES)
  }
  return known
}

/** For the page that shows the journal again after a lock. */
export function keepPlaces(): void {
  try {
    sessionStorage.setItem(KEPT_PLACES, JSON.stringify([...places()]))
  } catch {
    // The storage is full, which must not end the lock half-way.
  }
}

function remember(page: string, place: unknown): void {
  places().delete(page)
  if (place !== undefined) places().set(page, place)
  const [oldest] = places().keys()
  if (places().size > MOST_PLACES) places().delete(oldest!)
}

/** Each search is a page of its own; elsewhere the query only says what to open. */
function addressOf({ path, query }: Address): string {
  return path.startsWith('/search/') ? path + JSON.stringify({ ...query, time: '' }) : path
}

const pageName = (part: Part, address: Address) =>
  JSON.stringify([part, useMainStore().selectedLinkedAccountId, addressOf(address)])

function usePageName(part: Part) {
  const route = useRoute()
  return computed(() => (locked.value ? 'locked' : pageName(part, route)))
}

/** For a search that is typed anew: its newest matches come first, and it is no way back. */
export function forgetPlaces(address: Address): void {
  for (const part of ['list', 'rows', 'entry'] as const) places().delete(pageName(part, address))
}

/** Tells whether the reader comes back to a place on the page. */
export function useReturning(part: Part): () => boolean {
  const page = usePageName(part)
  return () => places().has(page.value)
}

/**
 * Keeps a part of what the reader sees on each page of each journal, for when they come back to it.
 * One component may show several pages, one after the other.
 */
export function useReaderPlace<Place>(
  part: Part,
  leave: () => Place,
  /** Without a place on the first visit. */
  arrive: (place: Place | undefined, isNewJournal: boolean) => void,
): void {
  const store = useMainStore()
  const page = usePageName(part)
  const journal = () => store.selectedLinkedAccountId
  let shown = journal()

  const arriveAt = (name: string) => {
    arrive(places().get(name) as Place | undefined, journal() !== shown)
    shown = journal()
  }
  arriveAt(page.value)
  // Before the component is updated or taken away for the next page.
  watch(
    page,
    (next, previous) => {
      remember(previous, leave())
      arriveAt(next)
    },
    { flush: 'sync' },
  )
}
