import type { EntryId } from '@window/journal/entries'
import { AppEvent, bus } from '@window/services/bus'
import { shallowRef, watch, type Ref } from 'vue'

interface ViewedEntry {
  entryId: EntryId
  mediaFileId?: EntryId | null
  /** How far it was scrolled when the reader left it. */
  scrollTop?: number
}

/** What the viewer pane shows. The pane writes it on `OPEN_TIMELINE`; the lists mark it. */
export const viewedEntry = shallowRef<ViewedEntry>()

/** The entry that the pane's confirmation was last asked for. */
export const deletionRequest = shallowRef<[linkedAccountId: string, entryId: EntryId]>()

export function askToDelete(linkedAccountId: string, entryId: EntryId): void {
  deletionRequest.value = [linkedAccountId, entryId]
}

/** For a page that the user came to for its few entries. */
export function useFirstEntryOpened(ids: Readonly<Ref<readonly EntryId[] | undefined>>): void {
  function openFirst(): void {
    const found = ids.value ?? []
    if (viewedEntry.value && found.includes(viewedEntry.value.entryId)) return
    bus.emit(AppEvent.OPEN_TIMELINE, { entryId: found[0] ?? null })
  }
  watch(ids, openFirst, { once: true })
}
