import { accountFolder, editorFileAddress } from '@shared/fileAddresses'
import { until, whenever } from '@vueuse/core'
import { entryIdOf, mediaIdOf, mediaWithId, type EntryId } from '@window/journal/entries'
import { findMoved } from '@window/journal/movedEntries'
import { storedMedia, type MediaFile } from '@window/journal/tiles/mediaSources'
import { typedAhead } from '@window/kit/typedAhead'
import { repeatedly } from '@window/services/copy/keepCopies'
import { bridge } from '@window/services/host/bridge'
import { dropDraft, retrieveDraft, useKeptDraft } from '@window/services/host/drafts'
import { locked } from '@window/services/lock'
import { effectScope, ref } from 'vue'
import { isStoredIn } from './entry/entryWriter'
import {
  aliasOf,
  blankEntry,
  entryRow,
  versionOf,
  type EntryDetails,
  type OpenedEntry,
  type UnsavedChanges,
} from './storedEntry'

/** The open entry as the host keeps it. Its media rows may have changed until it is opened again. */
export interface KeptEntry extends Omit<OpenedEntry, 'files' | 'unsaved'> {
  /** Those that were saved with it and not removed since. */
  files?: MediaFile[]
  unsaved: Omit<UnsavedChanges, 'removedFiles'> & { removedFiles: EntryId[] }
}

/** The lock takes the editor away, but not its save: only at the end is it known what is left of the draft. */
export const savingEntry = ref(false)

function withDate<Details extends Partial<EntryDetails>>(details: Details): Details {
  const { entryDate } = details
  return entryDate ? { ...details, entryDate: new Date(entryDate) } : details
}

/** After a save, a power cut can still bring its draft back. */
async function isSaved(kept: KeptEntry): Promise<boolean> {
  if (!kept.unsaved.saving) return false
  const { content, details, unsaved } = await repeatedly(() => reopenEntry(kept))
  return (
    unsaved?.text === null &&
    unsaved.saving?.text === content.text &&
    !unsaved.early &&
    !unsaved.busy &&
    unsaved.newFiles.length + unsaved.removedFiles.length === 0 &&
    JSON.stringify(unsaved.details) === JSON.stringify(details)
  )
}

function begunWith(words: string, journal: string): KeptEntry {
  const { files: _, ...entry } = blankEntry(journal)
  const nothing = { text: null, caret: null, newFiles: [], removedFiles: [], storedAs: {} }
  return { ...entry, unsaved: { ...nothing, details: entry.details, early: words, busy: false } }
}

/** Null when no entry was open. */
export async function retrieveKeptEntry(): Promise<KeptEntry | null> {
  await until(savingEntry).toBe(false)
  const kept = (await retrieveDraft('entry')) as KeptEntry | null
  if (!kept) return null
  const { early, later } = kept.unsaved
  if (await isSaved(kept)) {
    if (later) return begunWith(later, kept.linkedAccountId)
    await dropDraft('entry')
    return null
  }
  if (!later) return kept
  return { ...kept, unsaved: { ...kept.unsaved, early: `${early}\n${later}`, caret: null } }
}

let stopKeeping = () => {}

/** The editor takes a while to load. Until it keeps the draft itself, what is typed joins it from here. */
export function keepTypedAhead(kept: KeptEntry): void {
  const scope = effectScope(true)
  stopKeeping = () => scope.stop()
  const keep = () =>
    useKeptDraft('entry', {
      changes: [typedAhead],
      read() {
        const early = kept.unsaved.early + typedAhead.value
        return { ...kept, unsaved: { ...kept.unsaved, early } }
      },
      isUnsaved: () => true,
    })
  scope.run(() => {
    whenever(typedAhead, () => void scope.run(keep)?.keepNow(), { immediate: true, once: true })
    // The next keys are a passcode.
    whenever(locked, stopKeeping, { flush: 'sync' })
  })
}

/** For the editor, just before it reads what was typed. */
export const handOverDraft = () => stopKeeping()

async function presentRow(kept: KeptEntry) {
  const { id, details, unsaved } = kept
  const row = await entryRow(kept)
  if (row || id === null) return row
  const { entryDate } = unsaved.saving?.details ?? details
  const moved = await findMoved(id, new Date(entryDate))
  return moved && entryRow(moved)
}

/**
 * What became of it after the draft was kept. The window's end may have cut its save off, or a backup that was copied
 * over the folder have undone it. Where the journal has what was saved, the next save starts from that: it would
 * take the text for one from elsewhere, and keep both.
 */
async function laterThan(kept: KeptEntry) {
  const { saving, details } = kept.unsaved
  const row = await presentRow(kept)
  if (!row) return null
  const place = { linkedAccountId: row.linkedAccountId, id: entryIdOf(row), alias: aliasOf(row) }
  if (!saving) return place
  const { text, type } = saving
  const saved = { content: { text, type }, details: saving.details ?? details }
  return (await isStoredIn(await versionOf(row), kept, saved)) ? { ...place, ...saved } : place
}

/** A backup that is copied over the folder can lack the rows of files that are still here. */
async function takeBack(files: MediaFile[]): Promise<string[]> {
  const addresses: string[] = []
  for (const { table, linkedAccountId, name } of files.map(storedMedia)) {
    const request = JSON.stringify({
      baseFolder: 'userData',
      // Where the server has them, the sync brings them back.
      prefixesFrom: ['incomingFiles', table, accountFolder(linkedAccountId)],
      prefixesTo: ['draftFiles', 'editor'],
      nameFrom: name,
      nameTo: name,
    })
    const isBack = await bridge.invoke('renderer->main:copyPersistedFile', request)
    if (isBack) addresses.push(editorFileAddress(name))
  }
  return addresses
}

export async function reopenEntry(draft: KeptEntry): Promise<OpenedEntry> {
  const { unsaved, ...entry } = { ...draft, ...(await laterThan(draft)) }
  const files = entry.id === null ? [] : await mediaWithId(entry.linkedAccountId, entry.id)
  const names: unknown[] = files.flatMap((file) => [
    storedMedia(file).name,
    // A move gives it another.
    `${file.movedFrom}${file.ext}`,
  ])
  const lost = (draft.files ?? []).filter((file) => !names.includes(storedMedia(file).name))
  const newFiles = new Set([...(await takeBack(lost)), ...unsaved.newFiles])
  const isRemoved = (id?: EntryId) => id !== undefined && unsaved.removedFiles.includes(id)
  return {
    ...entry,
    details: withDate(entry.details),
    files,
    unsaved: {
      ...unsaved,
      details: withDate(unsaved.details),
      offer: withDate(unsaved.offer ?? {}),
      newFiles: [...newFiles].filter((address) => !names.includes(unsaved.storedAs[address])),
      removedFiles: files.filter((file) => isRemoved(mediaIdOf(file)) || isRemoved(file.movedFrom)),
    },
  }
}
