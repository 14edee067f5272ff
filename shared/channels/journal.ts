import type { CopiedRow, RowKey } from '../journal/followedDatabase'

/** The database was damaged or gone, and is now as it was on `date`. */
export interface RestoredJournal {
  date: number
  /** Keeps what was left of the damaged one; "" when that was nothing. */
  folder: string
}

export interface JournalRequests {
  /**
   * Takes the browser's files out of its way, so that it begins new databases; or puts them back.
   * `atNextStart` ends the application.
   */
  'renderer->main:setDatabasesAside': { argument: 'now' | 'atNextStart' | 'undo'; result: void }
  /**
   * Compares a database with its copy, before it is first used. `number` is the last change that it
   * holds. Null when the copy has been deleted, and the database is about to be.
   */
  'renderer->main:openCopy': {
    argument: { database: string; number: number }
    result: OpenedCopy | null
  }
  /** The rows after the given one, as many as make a message; none at the end. */
  'renderer->main:readCopy': {
    argument: { database: string; after?: [table: string, key: RowKey] }
    result: CopiedRow[]
  }
  /** Null when the copy has no such row. */
  'renderer->main:readCopiedRow': {
    argument: { database: string; table: string; key: RowKey }
    result: string | null
  }
  /** What `textDigest` makes of each row of a table. */
  'renderer->main:readCopyDigests': {
    argument: { database: string; table: string }
    result: [key: RowKey, digest: string][]
  }
  /**
   * Answers false when the copy has been deleted. `number` is the last change among the rows; null
   * while the copy does not hold every row yet.
   */
  'renderer->main:writeCopy': {
    argument: { database: string; run: number; number: number | null; rows: CopiedRow[] }
    result: boolean
  }
  /**
   * Asked before an entry is saved: on a full disk, or without its folder, the browser can lose what it
   * reports as saved.
   */
  'renderer->main:hasRoomToSave': { argument: void; result: boolean }
  /** The browser has read every row of every database, and the copies are whole. */
  'renderer->main:copiesAreWhole': { argument: void; result: void }
  /** The answer to "copyChanges". */
  'renderer->main:changesAreCopied': { argument: void; result: void }
}

export interface JournalMessages {
  /** The window is about to close. */
  'main->renderer:copyChanges': void
}

export interface OpenedCopy {
  /** Rises with each start. Its changes are numbered from `run * CHANGES_PER_RUN`. */
  run: number
  /** The last change in the copy. */
  copied: number
  /** When that one came. */
  date: number
  /** False while the copy lacks rows, or changes that an earlier release has not noted. */
  isWhole: boolean
  /** Set when the database has lost something, and must be filled again from the copy. */
  lost: (RestoredJournal & { highestIds: Record<string, number> }) | null
}
