import type { MediaStore } from '@shared/journal/mediaStore'
import { moveIntoIncoming, type Place } from '@window/accounts/moving/fileMoves'
import { mediaIdOf, mediaWithId } from '@window/journal/entries'
import type { MediaFile } from '@window/journal/tiles/mediaSources'
import { hostMediaStore } from '@window/services/host/mediaStore'
import { computed, reactive, ref, shallowRef } from 'vue'
import type { KeptEntry } from '../keptEntry'
import type { EntryText, OpenedEntry, UnsavedChanges } from '../storedEntry'
import { createEntryWriter } from './entryWriter'

export type Draft = ReturnType<typeof useDraft>

/** An entry's details and media while they are edited. The text lives in the frame. */
export function useDraft(entry: OpenedEntry, mediaStore: MediaStore = hostMediaStore()) {
  const { linkedAccountId, id, base, write } = createEntryWriter(entry)
  const { unsaved } = entry
  const details = reactive(structuredClone(unsaved?.details ?? entry.details))
  const savedDetails = ref(JSON.stringify(entry.details))

  const storedFiles = shallowRef(entry.files)
  const removedFiles = shallowRef<MediaFile[]>(unsaved?.removedFiles ?? [])
  const keptFiles = computed(() =>
    storedFiles.value.filter((file) => !removedFiles.value.includes(file)),
  )
  /** Addresses of the working copies that the next save moves into the store. */
  const newFiles = ref<string[]>(unsaved?.newFiles ?? [])
  const filesCount = computed(() => keptFiles.value.length + newFiles.value.length)

  const changes = computed(() => JSON.stringify([details, removedFiles.value, newFiles.value]))
  const changed = computed(
    () =>
      JSON.stringify(details) !== savedDetails.value ||
      removedFiles.value.length > 0 ||
      newFiles.value.length > 0,
  )

  function removeStoredFile(file: MediaFile): void {
    removedFiles.value = [...removedFiles.value, file]
  }

  function forgetNewFile(address: string): void {
    newFiles.value = newFiles.value.filter((other) => other !== address)
  }

  /** Where the working copies went whose rows have not been committed. */
  const withoutRow = new Map<string, Place>()

  async function moveIn(place: Place, address: string): Promise<boolean> {
    const earlier = withoutRow.get(address)
    const moved = await (earlier
      ? moveIntoIncoming(earlier, place)
      : mediaStore.moveIn(place.prefixes, place.name, address))
    if (moved) withoutRow.set(address, place)
    return moved
  }

  /** Can be repeated after any failure. A file that could not be stored stays in `newFiles`. */
  async function save(content: EntryText): Promise<void> {
    const edited = { content, details: { ...details, tags: [...details.tags] } }
    const removed = removedFiles.value
    const added = [...newFiles.value]
    const written = JSON.stringify(details)
    const arrived = new Set<string>()
    const files: MediaStore = {
      ...mediaStore,
      async moveIn(prefixes, name, address) {
        const moved = await moveIn({ prefixes, name }, address)
        if (moved) arrived.add(address)
        else arrived.delete(address)
        return moved
      },
    }

    // The text does not wait for the files, which take time and may fill the disk.
    await write(edited, files, { removed })
    if (added.length > 0) await write(edited, files, { added })
    arrived.forEach(forgetNewFile)
    savedDetails.value = written
    storedFiles.value = await mediaWithId(linkedAccountId.value, id.value!)
    removedFiles.value = []
  }

  /** All but the text, which lives in the frame. */
  function snapshot({ text, early }: Pick<UnsavedChanges, 'text' | 'early'>): KeptEntry {
    return {
      linkedAccountId: linkedAccountId.value,
      id: id.value,
      ...base(),
      unsaved: {
        text,
        early,
        details,
        removedFiles: removedFiles.value.map(mediaIdOf),
        newFiles: newFiles.value,
      },
    }
  }

  return {
    snapshot,
    linkedAccountId,
    id,
    details,
    keptFiles,
    newFiles,
    filesCount,
    changes,
    changed,
    removeStoredFile,
    forgetNewFile,
    save,
  }
}
