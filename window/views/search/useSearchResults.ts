import { promiseTimeout, until } from '@vueuse/core'
import type { EntryId } from '@window/journal/entries'
import { useEntryChanges } from '@window/journal/useEntryChanges'
import { AppEvent, bus } from '@window/services/bus'
import { useMainStore } from '@window/services/mainStore'
import { useReturning } from '@window/views/list/readerPlaces'
import { onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { answerSearch } from './searchAnswers'
import type { SearchCriteria } from './searchEntries'

/** The longest that the search waits for the list to read the first matches. */
const HEAD_START_MS = 1000

/** A sync writes several times a second, and has to wait while a journal is searched. */
const PAUSE_MS = 1000

/**
 * The live answer to a search; its newest matches are shown while older entries are still read. Not a
 * live query, which would keep a copy of every row that it has read.
 */
export function useSearchResults(criteria: Readonly<Ref<SearchCriteria>>) {
  const store = useMainStore()
  const isReturning = useReturning('list')
  const ids = shallowRef<readonly EntryId[]>()
  /** Older matches may still be missing. */
  const searching = ref(false)
  const listed = ref(false)
  let running: AbortController | undefined
  let isOutdated = false

  async function showHead(head: EntryId[], signal: AbortSignal): Promise<void> {
    if (signal.aborted) return
    const isFirst = !ids.value
    ids.value = head
    if (!isFirst) return
    listed.value = false
    // Lets the list read the first matches before the search queues reads of the whole journal.
    await until(listed).toBe(true, { timeout: HEAD_START_MS })
  }

  async function search(): Promise<void> {
    running?.abort()
    running = new AbortController()
    const { signal } = running
    isOutdated = false
    const isFirst = !ids.value
    searching.value ||= isFirst
    // The reader's place may lie below the first matches, and a whole answer gives way only to the next.
    const isWaitedFor = isFirst && !isReturning()
    try {
      const found = await answerSearch(store.selectedLinkedAccountId, criteria.value, {
        onFound: isWaitedFor ? (head) => showHead(head, signal) : undefined,
        signal,
      })
      if (!signal.aborted) ids.value = found
    } catch (error) {
      console.error('Search:', error)
      bus.emit(AppEvent.SHOW_APP_WHISPER, { messageKey: 'error.errorMessageDefault' })
    }
    if (signal.aborted) return
    searching.value = false
    if (isOutdated) await promiseTimeout(PAUSE_MS)
    if (signal.aborted) return
    running = undefined
    if (isOutdated) await search()
  }

  /** A search is left to finish, or none would while a sync keeps writing. */
  useEntryChanges(() => {
    if (running) isOutdated = true
    else void search()
  })

  watch(
    [criteria, () => store.selectedLinkedAccountId],
    (wanted, previous) => {
      // Enter and the pause after typing both launch the same search, which must not start over.
      if (JSON.stringify(wanted) !== JSON.stringify(previous)) ids.value = undefined
      else if (running) return
      void search()
    },
    { immediate: true },
  )

  onScopeDispose(() => running?.abort())

  return { ids, searching, onListed: () => (listed.value = true) }
}
