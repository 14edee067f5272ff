import type { MediaStore } from '@shared/journal/mediaStore'
import { mediaIdOf, mediaWithId } from '@window/journal/entries'
import type { MediaFile } from '@window/journal/tiles/mediaSources'
import { hostMediaStore } from '@window/services/host/mediaStore'
import { computed, reactive, ref, shallowRef } from 'vue'
import type { KeptEntry } from '../keptEntry'
import type { EntryDetails, EntryText, OpenedEntry, UnsavedChanges } from '../storedEntry'
import { createEntryWriter } from './entryWriter'

export type Draft = ReturnType<typeof useDraft>

/** An entry's details and media while they are edited. The text lives in the frame. */
export function useDraft(entry: OpenedEntry, mediaStore: MediaStore = hostMediaStore()) {
  const { linkedAccountId, id, alias, base, knownOn, name, write } = createEntryWriter(entry)
  const { unsaved } = entry
  let saving = unsaved?.saving
  /** What the last save was to change: only the next start knows whether the journal has it. */
  let before = base()
  let isStoringText = false
  const details = reactive(structuredClone(unsaved?.details ?? entry.details))
  const savedDetails = ref(JSON.stringify(entry.details))
  /** The date and place of a photo, which the user is asked about. */
  const offer = shallowRef<Partial<EntryDetails>>(unsaved?.offer ?? {})

  const storedFiles = shallowRef(entry.files)
  const removedFiles = shallowRef<MediaFile[]>(unsaved?.removedFiles ?? [])
  const keptFiles = computed(() =>
    storedFiles.value.filter((file) => !removedFiles.value.includes(file)),
  )
  /** Addresses of the working copies that the next save moves into the store. */
  const newFiles = ref<string[]>(unsaved?.newFiles ?? [])
  const filesCount = computed(() => keptFiles.value.length + newFiles.value.length)

  const changes = computed(() =>
    JSON.stringify([details, offer.value, removedFiles.value, newFiles.value]),
  )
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

  /** Where the last save stored working copies whose rows it may not have written. */
  const storedAt = new Map<string, { prefixes: string[]; name: string }>()

  /**
   * Can be repeated after any failure. A file that could not be stored stays in `newFiles`.
   * `keep` tells the host of each step, so that what is saved is not new to the next sitting.
   */
  async function save(
    content: EntryText,
    keep = async () => {},
    onTextSaved = () => {},
  ): Promise<void> {
    const edited = { content, details: { ...details, tags: [...details.tags] } }
    const removed = removedFiles.value
    const added = [...newFiles.value]
    const written = JSON.stringify(details)
    const arrived = new Set<string>()
    const files: MediaStore = {
      ...mediaStore,
      async moveIn(prefixes, name, address) {
        const earlier = storedAt.get(address)
        if (earlier) await mediaStore.deleteIncoming(earlier.prefixes, earlier.name)
        arrived.delete(address)
        if (!(await mediaStore.moveIn(prefixes, name, address))) return false
        arrived.add(address)
        storedAt.set(address, { prefixes, name })
        await keep()
        return true
      },
    }

    before = base()
    saving = { ...content, details: edited.details }
    isStoringText = true
    name(details.entryDate)
    await keep()
    try {
      // The text does not wait for the files, which take time and may fill the disk.
      await write(edited, files, { removed })
      onTextSaved()
    } finally {
      isStoringText = false
      await keep()
    }
    if (added.length > 0) await write(edited, files, { added })
    arrived.forEach(forgetNewFile)
    savedDetails.value = written
    storedFiles.value = await mediaWithId(linkedAccountId.value, id.value!)
    removedFiles.value = []
  }

  /** All but the text, which lives in the frame. */
  function snapshot(
    written: Pick<UnsavedChanges, 'text' | 'caret' | 'history' | 'early' | 'later' | 'busy'>,
  ): KeptEntry {
    return {
      linkedAccountId: linkedAccountId.value,
      id: id.value,
      alias: alias.value,
      storedOn: knownOn(),
      content: before.content,
      details: before.details,
      files: keptFiles.value,
      unsaved: {
        saving,
        ...written,
        text: isStoringText ? null : written.text,
        details,
        offer: offer.value,
        removedFiles: removedFiles.value.map(mediaIdOf),
        newFiles: newFiles.value,
        storedAs: Object.fromEntries([...storedAt].map(([address, { name }]) => [address, name])),
      },
    }
  }

  return {
    snapshot,
    linkedAccountId,
    id,
    details,
    offer,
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
