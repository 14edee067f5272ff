/*
 * Declares the tables and indexes of the journal's database and how its schema grew from version
 * to version. The index lists are put together from strings: most compound indexes are led by
 * `linkedAccountId`, so that one journal's rows can be looked up and sorted without touching
 * another's. The constructor registers the versions, from which Dexie upgrades an older database
 * on opening, and then hooks that pass rows through the readers of `storedRows` on their way out.
 */
import type { EntityTable, Table } from 'dexie'
import { FollowedDatabase } from './followedDatabase'
import type {
  EntryV1,
  EntryV2,
  FileToDownloadV1,
  LinkedAccount,
  MediaFileV1,
  MediaFileV2,
  TagWordV1,
  TagWordV2,
  TrashV1,
  TrashV2,
} from './records'
import { readEntryV1, readEntryV2, readMediaFile, readTagV1, readTagV2 } from './storedRows'

const DATE_TOKENS = 'yearToken, monthToken, dayToken, hourToken, minuteToken'

/** One compound index per argument, each led by the journal. */
function withinJournal(...indexes: string[]): string {
  // `withinJournal('titleLower', 'id')` gives `[linkedAccountId+titleLower],
  // [linkedAccountId+id]`. IndexedDB leaves a row out of such an index when one of its fields is
  // missing or null.
  return indexes.map((fields) => `[linkedAccountId+${fields}]`).join(', ')
}

/**
 * A compound index can only be searched from its first fields on, so the month and day need an
 * index without the year to find one calendar day across the years.
 */
const ENTRY_LOOKUPS = withinJournal(
  'synced',
  'yearToken+monthToken+dayToken',
  'monthToken+dayToken',
  'dateModified',
)

/**
 * Lists primary keys and indexes only; rows may hold further fields. `++` numbers the rows, and
 * `*tagWordIds` indexes each tag of an entry separately.
 */
const SCHEMA = {
  linkedAccounts: 'id, linkedAccountId, src',
  entriesV1: `jId, address, dateOfJournal, dateModified, synced, googleFId, version, favourite,
    label, lat, lon, mood, musicArtist, musicTitle, weatherId, weatherDegreeC, weatherDesc,
    weatherIcon, weatherPlace, folder, sentiment, timezone, type, previewText,
    linkedAccountId, *tagWordIds, ${DATE_TOKENS},
    ${withinJournal('dateOfJournal', 'jId', 'googleFId', 'lat+lon')}, ${ENTRY_LOOKUPS}`,
  entriesV2: `++id, externalId, linkedAccountId, previewText, timezone, dateOfJournal,
    dateModified, synced, version, address, musicArtist, musicTitle, lat, lng, weatherId,
    weatherDegreeC, weatherDescription, weatherIcon, weatherPlace, activity, sentiment, favourite,
    type, alias, *tagWordIds, ${DATE_TOKENS},
    ${withinJournal('dateOfJournal', 'lat+lng', 'id', 'externalId')}, ${ENTRY_LOOKUPS}`,
  tagWordsV1: `++id, linkedAccountId, ${withinJournal('titleLower', 'id')}`,
  tagWordsV2: `++id, linkedAccountId, ${withinJournal('title', 'externalId', 'id')}`,
  mediaFilesV1: `mId, linkedAccountId, uploadDate,
    ${withinJournal('mId', 'jId', 'googleFId', 'googleFId+synced', 'uploadDate')}`,
  mediaFilesV2: `++id, linkedAccountId, fileMetadataDate,
    ${withinJournal('id', 'jId', 'externalId', 'alias', 'jId+externalId+uploaded')},
    ${withinJournal('fileMetadataDate')}`,
  trashesV1: `++id, linkedAccountId, ${withinJournal('googleFId')}`,
  trashesV2: `++id, linkedAccountId, ${withinJournal('externalId', 'type', 'jId+type')}`,
  filesToDownloadV1: `++id, linkedAccountId, ${withinJournal('googleFId')}`,
}

/**
 * The order in which entries are read back: by what the clocks showed where each was written, then by
 * the instant, then by the key.
 */
export const BY_CLOCK =
  '[linkedAccountId+yearToken+monthToken+dayToken+hourToken+minuteToken+dateOfJournal]'

/** The database `main`. The window and the sync worker each open their own connection. */
export class JournalDatabase extends FollowedDatabase {
  /**
   * `declare` gives these tables a type only. Dexie makes them from the keys passed to `stores`,
   * so a name must be the same here and in SCHEMA.
   */
  declare linkedAccounts: Table<LinkedAccount, string>
  declare entriesV1: Table<EntryV1, string>
  declare entriesV2: EntityTable<EntryV2, 'id'>
  declare tagWordsV1: EntityTable<TagWordV1, 'id'>
  declare tagWordsV2: EntityTable<TagWordV2, 'id'>
  declare mediaFilesV1: Table<MediaFileV1, string>
  declare mediaFilesV2: EntityTable<MediaFileV2, 'id'>
  declare trashesV1: EntityTable<TrashV1, 'id'>
  declare trashesV2: EntityTable<TrashV2, 'id'>
  declare filesToDownloadV1: EntityTable<FileToDownloadV1, 'id'>

  constructor(name = 'main') {
    super(name)
    const { entriesV1, entriesV2 } = SCHEMA
    this.version(1).stores({
      ...SCHEMA,
      entriesV1: `${entriesV1}, text`,
      entriesV2: `${entriesV2}, text`,
    })
    // Names only the tables that change: Dexie carries the others over from version 1. To drop a
    // table, it would have to be set to null.
    this.version(3).stores({
      entriesV1: `${entriesV1}, text, ${BY_CLOCK}`,
      entriesV2: `${entriesV2}, text, ${BY_CLOCK}`,
    })
    // As keys, texts with pictures of some megabytes held up each start and save.
    this.version(4).stores({
      entriesV1: `${entriesV1}, ${BY_CLOCK}`,
      entriesV2: `${entriesV2}, ${BY_CLOCK}`,
    })
    // What the function returns is what a caller gets for the row. Reads of keys alone do not pass
    // through it.
    this.entriesV1.hook('reading', readEntryV1)
    this.entriesV2.hook('reading', readEntryV2)
    this.tagWordsV1.hook('reading', readTagV1)
    this.tagWordsV2.hook('reading', readTagV2)
    this.mediaFilesV2.hook('reading', readMediaFile)
  }
}
