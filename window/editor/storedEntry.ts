import type { EditHistory } from '@shared/frames/word'
import { SyncState } from '@shared/journal/enums'
import { isEntryV1, isSecondGeneration, measuredValue, placeOf } from '@shared/journal/generation'
import { newEntryV1Id } from '@shared/journal/ids'
import type { MediaStore, SaveOptions } from '@shared/journal/mediaStore'
import type {
  EntryInput,
  EntryType,
  LatLng,
  MediaFileV1,
  MediaFileV2,
} from '@shared/journal/records'
import { saveEntryV1 } from '@shared/journal/v1/entries'
import { saveEntryV2 } from '@shared/journal/v2/entries'
import { randomUuid } from '@shared/runtime'
import {
  activityOf,
  findEntry,
  mediaOfEntry,
  tagsOfEntry,
  type Entry,
  type EntryId,
} from '@window/journal/entries'
import type { MediaFile } from '@window/journal/tiles/mediaSources'
import type { EditorTemplate } from '@window/services/bus'
import { db } from '@window/services/database'

export interface EntryText {
  text: string
  type: EntryType
}

/** What is compared when an entry is saved that others may have changed. */
export interface EntryVersion {
  content: EntryText
  details: EntryDetails
}

/** All that a save writes besides text and media. Weather and music only pass through. */
export interface EntryDetails extends Pick<EntryInput, 'music' | 'weather'> {
  entryDate: Date
  timezone: string
  address: string
  location: LatLng | null
  activity: number
  sentiment: number
  tags: string[]
}

/** What has been done to an entry in the editor and not been saved. */
export interface UnsavedChanges {
  /** What the last save was to store. Drafts of earlier releases lack its details. */
  saving?: EntryText & { details?: EntryDetails }
  /** In the editor's own form; null while the text is untouched since it was opened or saved. */
  text: string | null
  /** Where the writer was in it; null for its end. */
  caret: number | null
  /** Missing in the drafts of earlier releases. */
  history?: EditHistory | null
  /** Typed before the editor could take it. */
  early: string
  /** Typed after the key that saves: the next entry's, unless the save fails. */
  later?: string
  details: EntryDetails
  /** A photo's date and place, until the user answers. Drafts of earlier releases lack it. */
  offer?: Partial<EntryDetails>
  removedFiles: MediaFile[]
  /** Something was on its way into it, such as a recording. Drafts of earlier releases do not say. */
  busy?: boolean
  /** Addresses of the working copies that the next save moves into the store. */
  newFiles: string[]
  /** The names under which a save has stored some of them, whose rows it may not have written. */
  storedAs: Record<string, string>
}

/** An entry of either generation as the editor starts from it. */
export interface OpenedEntry {
  linkedAccountId: string
  /** Null until the entry is first saved. */
  id: EntryId | null
  /**
   * What all devices call it, from the start of its first save on. It finds an entry whose save was not heard of,
   * and one that a sync has brought back under another id. Drafts of earlier releases lack it.
   */
  alias?: string | null
  /** When its row was last written, as far as the editor knows. Drafts of earlier releases lack it. */
  storedOn?: number
  content: EntryText
  details: EntryDetails
  files: MediaFile[]
  /** From an earlier sitting, whose end the user did not choose. */
  unsaved?: UnsavedChanges
}

export function blankEntry(linkedAccountId: string, template?: EditorTemplate | null): OpenedEntry {
  const usable = template?.type === 'html' || template?.type === 'markdown'
  return {
    linkedAccountId,
    id: null,
    content: usable ? { text: template.val, type: template.type } : { text: '', type: 'html' },
    details: {
      entryDate: new Date(),
      timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
      address: '',
      location: null,
      activity: 0,
      sentiment: 0,
      tags: [],
    },
    files: [],
  }
}

export async function detailsOf(entry: Entry): Promise<EntryDetails> {
  const first = isEntryV1(entry)
  return {
    entryDate: new Date(entry.dateOfJournal),
    timezone: entry.timezone,
    address: entry.address,
    location: placeOf(entry),
    activity: activityOf(entry),
    sentiment: entry.sentiment,
    tags: (await tagsOfEntry(entry)).map(({ name }) => name),
    music: { artist: entry.musicArtist, title: entry.musicTitle },
    weather: {
      id: entry.weatherId,
      description: first ? entry.weatherDesc : entry.weatherDescription,
      icon: entry.weatherIcon,
      place: entry.weatherPlace,
      degreeC: measuredValue(entry.weatherDegreeC),
    },
  }
}

export const versionOf = async (entry: Entry): Promise<EntryVersion> => ({
  content: { text: entry.text ?? '', type: entry.type },
  details: await detailsOf(entry),
})

export const aliasOf = (entry: Entry) => (isEntryV1(entry) ? entry.jId : entry.alias)

export const storedOn = (entry: Entry) => new Date(entry.dateModified).getTime()

export const newAlias = (linkedAccountId: string, date: Date) =>
  isSecondGeneration(linkedAccountId) ? randomUuid() : newEntryV1Id(date)

/** Undefined also for an entry that has moved to another journal. */
export async function entryRow({
  linkedAccountId,
  id,
  alias,
}: Pick<OpenedEntry, 'linkedAccountId' | 'id' | 'alias'>): Promise<Entry | undefined> {
  if (!isSecondGeneration(linkedAccountId)) {
    const jId = id ?? alias
    return jId ? db.entriesV1.get({ linkedAccountId, jId: String(jId) }) : undefined
  }
  const row = id === null ? undefined : await db.entriesV2.get({ linkedAccountId, id: Number(id) })
  if (row || !alias) return row
  const isOwn = (entry: Entry) => entry.linkedAccountId === linkedAccountId
  return db.entriesV2.where({ alias }).filter(isOwn).first()
}

/** Null also for an entry whose text has not been fetched: saving it would erase that text. */
export async function loadEntry(id: EntryId): Promise<OpenedEntry | null> {
  const entry = await findEntry(id)
  if (!entry || entry.synced === SyncState.PARTIALLY_SYNCED) return null
  const { linkedAccountId } = entry
  return {
    linkedAccountId,
    id,
    alias: aliasOf(entry),
    storedOn: storedOn(entry),
    ...(await versionOf(entry)),
    files: await mediaOfEntry(entry),
  }
}

export function storeEntry(
  linkedAccountId: string,
  id: EntryId | null,
  input: EntryInput,
  files: MediaStore,
  options: SaveOptions<MediaFile> = {},
): Promise<EntryId> {
  if (isSecondGeneration(linkedAccountId)) {
    const changes = options as SaveOptions<MediaFileV2>
    return saveEntryV2(db, linkedAccountId, id === null ? null : Number(id), input, files, changes)
  }
  const changes = options as SaveOptions<MediaFileV1>
  return saveEntryV1(db, linkedAccountId, id === null ? null : String(id), input, files, changes)
}
