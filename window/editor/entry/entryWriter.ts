import { LOCAL_JOURNAL_ID } from '@shared/journal/generation'
import type { MediaChanges, MediaStore } from '@shared/journal/mediaStore'
import { mergeLists } from '@shared/values'
import { entryIdOf, mediaIdOf, mediaWithId, type Entry } from '@window/journal/entries'
import { findMoved } from '@window/journal/movedEntries'
import type { MediaFile } from '@window/journal/tiles/mediaSources'
import { db } from '@window/services/database'
import { ref } from 'vue'
import { aliasOf, entryRow, newAlias, storedOn, storeEntry, versionOf } from '../storedEntry'
import type { EntryDetails, EntryVersion, OpenedEntry } from '../storedEntry'

/** The entry or its journal changed between a save's reading and its writing. */
class Overtaken extends Error {}

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const inputOf = ({ content, details }: EntryVersion) => ({ ...details, ...content })

/** What the user changed since `base`, laid over what is stored now. */
function merge(base: EntryVersion, edited: EntryVersion, stored: EntryVersion): EntryVersion {
  const changes = Object.entries(edited.details).filter(
    ([key, value]) => !isSame(value, base.details[key as keyof EntryDetails]),
  )
  return {
    content: edited.content.text === base.content.text ? stored.content : edited.content,
    details: {
      ...stored.details,
      ...Object.fromEntries(changes),
      tags: mergeLists(base.details.tags, edited.details.tags, stored.details.tags),
    },
  }
}

/** Whether saving it once more would change nothing. */
export const isStoredIn = (stored: EntryVersion, base: EntryVersion, edited: EntryVersion) =>
  isSame(merge(base, edited, stored), stored)

/** Saves an open entry without undoing what a sync, a move or an unlinking has done to it meanwhile. */
export function createEntryWriter(entry: OpenedEntry) {
  const linkedAccountId = ref(entry.linkedAccountId)
  const id = ref(entry.id)
  const alias = ref(entry.alias)
  /** What the editor held when it opened, or at its last save. */
  let base: EntryVersion = entry
  let knownOn = entry.storedOn
  /** So that a save that is tried again does not keep the same text twice. */
  let keptText: string | undefined

  /** A crash within its first save would otherwise leave it twice. */
  function name(date: Date): void {
    if (id.value === null) alias.value ??= newAlias(linkedAccountId.value, date)
  }

  /** An entry that was moved is written where it lies now. */
  async function follow(): Promise<boolean> {
    const moved = id.value !== null && (await findMoved(id.value, base.details.entryDate))
    if (!moved) return false
    linkedAccountId.value = moved.linkedAccountId
    id.value = moved.id
    return true
  }

  /** Of files that were moved while the editor held them, those that they have become. */
  async function presentRows(files: readonly MediaFile[]): Promise<readonly MediaFile[]> {
    const journal = linkedAccountId.value
    if (id.value === null || files.every((file) => file.linkedAccountId === journal)) return files
    const rows = await mediaWithId(journal, id.value)
    return rows.filter((row) => files.some((file) => row.movedFrom === mediaIdOf(file)))
  }

  async function readState() {
    const journal = linkedAccountId.value
    const accounts = await db.linkedAccounts.where({ linkedAccountId: journal }).count()
    const row = await entryRow({ linkedAccountId: journal, id: id.value, alias: alias.value })
    return { isUnlinked: journal !== LOCAL_JOURNAL_ID && accounts === 0, row }
  }

  /** Gives what to store. A text from elsewhere that this would replace becomes a further entry. */
  async function settleWith(row: Entry, edited: EntryVersion, files: MediaStore) {
    const text = row.text ?? ''
    const stored = await versionOf(row)
    // Only a backup that is copied over the folder sets a local entry back. That is no change of the user's.
    const isSetBack = row.linkedAccountId === LOCAL_JOURNAL_ID && storedOn(row) < (knownOn ?? 0)
    const merged = isSetBack ? edited : merge(base, edited, stored)
    // The server has its text, and the next upload compares the two.
    if (row.text === null) return { ...merged, content: edited.content }
    if (![base.content.text, merged.content.text, keptText, ''].includes(text)) {
      await storeEntry(linkedAccountId.value, null, inputOf(stored), files)
      keptText = text
    }
    return merged
  }

  async function attempt(edited: EntryVersion, files: MediaStore, media: MediaChanges<MediaFile>) {
    let state = await readState()
    // One that another device has brought back stays where it is.
    while (!state.row && (await follow())) state = await readState()
    const { isUnlinked, row } = state
    const journal = isUnlinked ? LOCAL_JOURNAL_ID : linkedAccountId.value
    if (row) id.value = entryIdOf(row)
    const version = row && !isUnlinked ? await settleWith(row, edited, files) : edited
    id.value = await storeEntry(journal, isUnlinked ? null : id.value, inputOf(version), files, {
      ...(!isUnlinked && { alias: alias.value }),
      // One that only this save has named is nowhere else.
      ...((id.value !== null || entry.alias) && { base: inputOf(base) }),
      added: media.added,
      removed: isUnlinked ? [] : await presentRows(media.removed ?? []),
      async precondition() {
        // The local journal cannot go away, and its transaction cannot read a drive's tables.
        if (!isUnlinked && !isSame(await readState(), state)) throw new Overtaken()
      },
    })
    linkedAccountId.value = journal
    base = edited
    const saved = await entryRow({ linkedAccountId: journal, id: id.value })
    alias.value = saved && aliasOf(saved)
    knownOn = saved && storedOn(saved)
  }

  async function write(
    edited: EntryVersion,
    files: MediaStore,
    media: MediaChanges<MediaFile>,
  ): Promise<void> {
    try {
      await attempt(edited, files, media)
    } catch (error) {
      if (!(error instanceof Overtaken)) throw error
      await write(edited, files, media)
    }
  }

  return { linkedAccountId, id, alias, name, base: () => base, knownOn: () => knownOn, write }
}
