// Reads entries of either generation, so that no view has to know which one it shows.
import { isEntryV1, isSecondGeneration } from '@shared/journal/generation'
import type { EntryV1, EntryV2, MediaFileV2, TagWordV1, TagWordV2 } from '@shared/journal/records'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { mediaFilesOfEntryV2 } from '@shared/journal/v2/media'
import { db } from '@window/services/database'
import { cmp, Dexie, type Table } from 'dexie'
import { writtenAt } from './dateLabels'
import type { MediaFile } from './tiles/mediaSources'

export type Entry = EntryV1 | EntryV2

/** A first-generation `jId` is a text and a second-generation `id` a number. */
export type EntryId = string | number

export interface SearchableTag {
  id: number
  name: string
  externalId?: string
}

export interface DetailedEntry {
  entry: Entry
  media: MediaFile[]
  tags: SearchableTag[]
}

export const entryIdOf = (entry: Entry): EntryId => (isEntryV1(entry) ? entry.jId : entry.id)
export const activityOf = (entry: Entry) => (isEntryV1(entry) ? entry.mood : entry.activity)
export const mediaIdOf = (file: MediaFile) => ('mId' in file ? file.mId : file.id)

export function entriesTable(journal: string): Table<Entry, EntryId> {
  return db.table(isSecondGeneration(journal) ? 'entriesV2' : 'entriesV1')
}

export function mediaTable(journal: string): Table<MediaFile, EntryId> {
  return db.table(isSecondGeneration(journal) ? 'mediaFilesV2' : 'mediaFilesV1')
}

/** What an entry is read from. A reader waits for the writers of every table that it names. */
export function tablesAround(id: EntryId | undefined): Table[] {
  return typeof id === 'number'
    ? [db.entriesV2, db.tagWordsV2, db.mediaFilesV2]
    : [db.entriesV1, db.tagWordsV1, db.mediaFilesV1]
}

const PART = 1000

/** What is asked of the database meanwhile, as by the page that is opened next, waits for one part only. */
async function readInParts<Row>(table: Table<Row>, key: keyof Row & string, journal: string) {
  const rows: Row[] = []
  const next = (after: unknown) =>
    table
      .where(`[linkedAccountId+${key}]`)
      .between([journal, after], [journal, Dexie.maxKey], false)
      .limit(PART)
      .toArray()
  let part = await next(Dexie.minKey)
  while (part.length > 0) {
    rows.push(...part)
    part = part.length < PART ? [] : await next(part.at(-1)![key])
  }
  return rows
}

export async function mediaOfJournal(linkedAccountId: string): Promise<MediaFile[]> {
  if (isSecondGeneration(linkedAccountId)) {
    const files = await readInParts<MediaFileV2>(db.table('mediaFilesV2'), 'id', linkedAccountId)
    return files.sort((one, other) => one.position - other.position)
  }
  const files = await readInParts(db.mediaFilesV1, 'mId', linkedAccountId)
  return files.sort((one, other) => Number(one.uploadDate) - Number(other.uploadDate))
}

/** In the order in which they were attached. */
export function mediaWithId(linkedAccountId: string, id: EntryId): Promise<MediaFile[]> {
  return isSecondGeneration(linkedAccountId)
    ? mediaFilesOfEntryV2(db, linkedAccountId, Number(id))
    : mediaFilesOfEntryV1(db, linkedAccountId, String(id))
}

export const mediaOfEntry = (entry: Entry) => mediaWithId(entry.linkedAccountId, entryIdOf(entry))

const searchableV1 = ({ id, titleLower }: TagWordV1): SearchableTag => ({ id, name: titleLower })
const searchableV2 = ({ id, title, externalId }: TagWordV2): SearchableTag => ({
  id,
  name: title,
  externalId,
})

/** In the order in which they were first used. */
export async function tagsOfJournal(linkedAccountId: string): Promise<SearchableTag[]> {
  return isSecondGeneration(linkedAccountId)
    ? (await db.tagWordsV2.where({ linkedAccountId }).toArray()).map(searchableV2)
    : (await db.tagWordsV1.where({ linkedAccountId }).toArray()).map(searchableV1)
}

/** Without those that have been deleted since. */
export async function tagsOfEntry(entry: Entry): Promise<SearchableTag[]> {
  const tags = isEntryV1(entry)
    ? (await db.tagWordsV1.bulkGet(entry.tagWordIds)).map((tag) => tag && searchableV1(tag))
    : (await db.tagWordsV2.bulkGet(entry.tagWordIds)).map((tag) => tag && searchableV2(tag))
  return tags.filter((tag) => tag !== undefined)
}

export async function withDetails(entry: Entry): Promise<DetailedEntry> {
  const [media, tags] = await Promise.all([mediaOfEntry(entry), tagsOfEntry(entry)])
  return { entry, media, tags }
}

const MOST_TAGS_IN_ROW = 50

/** For a row of a list. It has no place for more tags, and thousands would hold up every start. */
export async function withRowDetails(entry: Entry): Promise<DetailedEntry> {
  const tagWordIds = entry.tagWordIds.slice(0, MOST_TAGS_IN_ROW)
  return { ...(await withDetails({ ...entry, tagWordIds })), entry }
}

/** From whichever journal it is in. */
export const findEntry = async (id: EntryId): Promise<Entry | undefined> =>
  typeof id === 'number' ? db.entriesV2.get(id) : db.entriesV1.get(id)

export async function readEntry(id: EntryId, details = withDetails): Promise<DetailedEntry | null> {
  const entry = await findEntry(id)
  return entry ? details(entry) : null
}

/** In one transaction: while a sync writes, each further one would wait for another of its turns. */
export const readEntryAtOnce = (id: EntryId): Promise<DetailedEntry | null> =>
  db.transaction('r', tablesAround(id), () => readEntry(id))

/** An entry's place in the order of `BY_CLOCK`. */
export const momentOf = (entry: Entry) =>
  [writtenAt(entry), entry.dateOfJournal, entryIdOf(entry)] as const
export type Moment = ReturnType<typeof momentOf>

export function newestFirst([clock, instant, id]: Moment, other: Moment): number {
  return other[0] - clock || cmp(other[1], instant) || cmp(other[2], id)
}

/** The file that best stands for the others: a picture, or else a video's first frame. */
export function coverOf(media: readonly MediaFile[]): MediaFile | undefined {
  const firstOf = (kind: string) => media.find(({ mimeType }) => mimeType.startsWith(kind))
  return firstOf('image/') ?? firstOf('video/')
}
