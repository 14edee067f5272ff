import { mediaIdOf, mediaWithId, type EntryId } from '@window/journal/entries'
import { retrieveDraft } from '@window/services/host/drafts'
import type { EntryDetails, OpenedEntry, UnsavedChanges } from './storedEntry'

/** The open entry as the host keeps it. Its media rows may have changed until it is opened again. */
export interface KeptEntry extends Omit<OpenedEntry, 'files' | 'unsaved'> {
  unsaved: Omit<UnsavedChanges, 'removedFiles'> & { removedFiles: EntryId[] }
}

const withDate = (details: EntryDetails): EntryDetails => ({
  ...details,
  entryDate: new Date(details.entryDate),
})

/** Null when no entry was open. */
export async function retrieveKeptEntry(): Promise<KeptEntry | null> {
  return (await retrieveDraft('entry')) as KeptEntry | null
}

export async function reopenEntry({ unsaved, ...entry }: KeptEntry): Promise<OpenedEntry> {
  const files = entry.id === null ? [] : await mediaWithId(entry.linkedAccountId, entry.id)
  return {
    ...entry,
    details: withDate(entry.details),
    files,
    unsaved: {
      ...unsaved,
      details: withDate(unsaved.details),
      removedFiles: files.filter((file) => unsaved.removedFiles.includes(mediaIdOf(file))),
    },
  }
}
