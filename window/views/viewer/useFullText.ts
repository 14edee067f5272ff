/*
 * Fetches an entry's full content when it is only partially synced, and exposes the progress, the
 * failure and a way to retry. A single watcher drives it all, so another entry, a changed sync
 * state or a retry each run the same steps again.
 */
import { SyncState } from '@shared/journal/enums'
import { isEntryV1 } from '@shared/journal/generation'
import { fetchEntryInFull } from '@window/accounts/remote/fullEntry'
import { DriveLockedError } from '@window/accounts/remote/remoteDrive'
import { entryIdOf, type Entry } from '@window/journal/entries'
import { AppEvent, bus } from '@window/services/bus'
import { ref, watch } from 'vue'

/** Fetches the rest of a partially synced entry; the viewer's live query then shows it. */
export function useFullText(entry: () => Entry) {
  const fetching = ref(false)
  const failed = ref(false)
  // Counted up only to wake the watcher; the number itself is not used.
  const attempts = ref(0)

  watch(
    [() => entryIdOf(entry()), () => entry().synced === SyncState.PARTIALLY_SYNCED, attempts],
    async ([, isPartial], _previous, onCleanup) => {
      const wanted = entry()
      failed.value = false
      fetching.value = isPartial
      if (!isPartial || isEntryV1(wanted)) return

      let isCurrent = true
      // Vue calls this before the next run and when the watcher stops. From then on a late result
      // must not touch the flags, which may describe a newer fetch.
      onCleanup(() => (isCurrent = false))
      try {
        await fetchEntryInFull(wanted.linkedAccountId, wanted.id)
      } catch (error) {
        console.warn('Unable to fetch the entry', error)
        if (!isCurrent) return
        failed.value = true
        if (error instanceof DriveLockedError) bus.emit(AppEvent.OPEN_DECRYPT_CLOUD)
      } finally {
        if (isCurrent) fetching.value = false
      }
    },
    { immediate: true },
  )

  return { fetching, failed, retry: () => attempts.value++ }
}
