import { AppEvent, bus } from '@window/services/bus'
import { useMainStore } from '@window/services/mainStore'
import { liveQuery } from 'dexie'
import { ref, shallowRef, watch, type Ref } from 'vue'
import type { EntryId } from '../journal/entries'
import { searchEntries, type SearchCriteria } from './searchEntries'

/** The live answer to a search. Its newest matches are shown while the rest is still read. */
export function useSearchResults(criteria: Readonly<Ref<SearchCriteria>>) {
  const store = useMainStore()
  const ids = shallowRef<EntryId[]>()
  const searching = ref(true)

  watch(
    [criteria, () => store.selectedLinkedAccountId],
    ([wanted, journal], previous, onCleanup) => {
      const replaced = new AbortController()
      const { signal } = replaced
      // Enter and the pause after typing both launch the same search, which must not flicker.
      if (JSON.stringify([wanted, journal]) !== JSON.stringify(previous)) ids.value = undefined
      searching.value = true

      function onFirst(first: EntryId[]): void {
        if (!signal.aborted) ids.value ??= first
      }

      function finish(found: EntryId[]): void {
        ids.value = found
        searching.value = false
      }

      const subscription = liveQuery(async () =>
        searchEntries(journal, wanted, { onFirst, signal }),
      ).subscribe({
        next: finish,
        error: (error) => {
          console.error('Search:', error)
          searching.value = false
          bus.emit(AppEvent.SHOW_APP_WHISPER, { messageKey: 'error.errorMessageDefault' })
        },
      })
      onCleanup(() => {
        replaced.abort()
        subscription.unsubscribe()
      })
    },
    { immediate: true },
  )

  return { ids, searching }
}
