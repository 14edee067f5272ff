// First of all: Dexie uses compound indexes only if it finds a database when it is loaded.
import 'fake-indexeddb/auto'
import { resolveConfig } from '@shared/config/publicConfig'
import { JournalDatabase } from '@shared/journal/database'
import { isEntryV1, isSecondGeneration } from '@shared/journal/generation'
import { createMediaStore } from '@shared/journal/mediaStore'
import type {
  EntryInput,
  EntryV1,
  EntryV2,
  JournalSource,
  MediaFileV1,
  MediaFileV2,
} from '@shared/journal/records'
import { tagTitlesV1, tagTitlesV2 } from '@shared/journal/tags'
import { deleteEntryV1, saveEntryV1, setFavouriteV1 } from '@shared/journal/v1/entries'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { deleteEntryV2, saveEntryV2, setFavouriteV2 } from '@shared/journal/v2/entries'
import { mediaFilesOfEntryV2 } from '@shared/journal/v2/media'
import { completeEntry } from '@window/accounts/remote/completeEntry'
import type { SyncEnvironment } from '@window/accounts/sync/environment'
import { noRoom } from '@window/accounts/clients/requests'
import { JournalRun } from '@window/accounts/sync/journalRun'
import { connect } from '@window/accounts/sync/secondGeneration/connect'
import { syncAllAccounts } from '@window/accounts/sync/syncAllAccounts'
import { config } from '@window/services/config'
import { HttpClient } from '@window/services/remote/http'
import type { SyncProgress } from '@window/services/sessionState'
import { Dexie } from 'dexie'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import { setImmediate } from 'node:timers/promises'
import { linkedAccountOf, UPLOAD_PATH, type Journal } from './journal'
import { MemoryMedia } from './memoryMedia'

export type Entry = EntryV1 | EntryV2

/**
 * Fields given here replace the defaults in `save`; the rest is about files and the tags that were
 * seen.
 */
export interface Draft extends Partial<EntryInput> {
  added?: string[]
  /** The tags that the user saw, if the save is to hold only for them. */
  seenTags?: string[]
  removed?: (MediaFileV1 | MediaFileV2)[]
}

/** The entry is no longer what the user saw. The editor would read it again. */
export class Overtaken extends Error {}

/** No two changes by hand fall into one millisecond: by its time, a device knows its own change again. */
async function clockMovesOn(): Promise<void> {
  const now = Date.now()
  // Yields on every turn, so other pending work goes on meanwhile. A change made at millisecond
  // 1000 is followed by one at 1001 or later.
  while (Date.now() === now) await setImmediate()
}

/** One installation in Node: the real entry functions, sync and clients, without a window. */
export class Device {
  /**
   * Set by `openDatabase` in the constructor and replaced on each restart. Code that keeps an
   * older reference can compare it with this one to learn that the application has quit.
   */
  db!: JournalDatabase
  /**
   * Outlives a restart, as files on a disk do.
   */
  readonly media = new MemoryMedia()
  readonly log: string[] = []
  readonly progress: SyncProgress[] = []
  /** The delays that the sync asked for. None of them is served. */
  readonly waits: number[] = []
  /**
   * Null means signed out; the environment then gives no uid either.
   */
  idToken: string | null
  /** Whether the window has asked for another run. */
  isAwaited = false
  isEntryOpen = false
  private readonly files = createMediaStore(this.media.store)
  private readonly id: string
  /**
   * Gives each device databases of its own under the same names. It is kept across restarts, so
   * the reopened database still holds its rows.
   */
  private readonly disk = new IDBFactory()
  /**
   * An aborted controller cannot be reset, so `sync` makes a new one for each run.
   */
  private cancellation = new AbortController()

  /**
   * Private because a device also needs its account row, which `link` adds asynchronously.
   */
  private constructor(private readonly journal: Journal) {
    // Dexie sets `maxKey` to an array only if it found support for compound keys while loading.
    // This fails at once if the order of the imports is disturbed.
    if (!Array.isArray(Dexie.maxKey)) throw new Error('Dexie uses no compound indexes')
    // `config` is one object for the whole process, so the device created last decides the
    // settings for all.
    Object.assign(config, resolveConfig(journal.standIns.env, { version: '0', build: 'linux' }))
    this.openDatabase()
    this.id = journal.cloud.linkedAccountId
    this.idToken = journal.standIns.users.issueToken(journal.user)
  }

  static async link(journal: Journal, passphrase?: string): Promise<Device> {
    const device = new Device(journal)
    await device.db.linkedAccounts.add({ ...linkedAccountOf(journal.cloud), passphrase })
    return device
  }

  private openDatabase(): void {
    // These dependencies are global to Dexie, and another device may have put its own disk there.
    // They must be set directly before the database is constructed.
    Object.assign(Dexie.dependencies, { indexedDB: this.disk, IDBKeyRange })
    this.db = new JournalDatabase()
  }

  /** Makes one run and gives its status. */
  async sync(): Promise<string | undefined> {
    // Made before the run, so a `cancel` from before this call does not stop it.
    this.cancellation = new AbortController()
    // Remembers the database of this run. If `restart` replaces it meanwhile, the errors of the
    // interrupted run are expected and dropped; otherwise they are thrown on.
    const { db } = this
    await syncAllAccounts(this.environment()).catch((error: unknown) => {
      if (db === this.db) throw error
    })
    return (await this.account())?.lastSyncStatus
  }

  /** A copy of the folder, as a backup keeps it. */
  async backUp(): Promise<() => Promise<void>> {
    const { db, media } = this
    const rows = await Promise.all(
      db.tables.map(async (table) => [table.name, await table.toArray()] as const),
    )
    // A map of its own, so files added or removed later do not alter the backup.
    const files = new Map(media.files)
    // Restores into the database that is open at that time, so it also works after a restart. Rows
    // and files added since the backup disappear.
    return async () => {
      for (const [name, items] of rows) {
        await this.db.table(name).clear()
        await this.db.table(name).bulkAdd(items)
      }
      media.files.clear()
      for (const [path, bytes] of files) media.files.set(path, bytes)
    }
  }

  /** Quits in the middle of whatever it does, and starts again: an active run writes no more. */
  restart(): void {
    // Closing comes first, so the active run can write no more rows. The new database then marks
    // that run as over, for `sync` and for the media store.
    this.db.close()
    this.cancel()
    this.openDatabase()
  }

  cancel(): void {
    this.cancellation.abort()
  }

  account() {
    // The row is looked up by the journal's `id`, whereas entries and files go by the
    // `linkedAccountId` in `this.id`.
    return this.db.linkedAccounts.get(this.journal.cloud.id)
  }

  async entries(): Promise<Entry[]> {
    // The id alone tells which generation the journal belongs to, and so which table holds its
    // entries.
    return isSecondGeneration(this.id) ? this.db.entriesV2.toArray() : this.db.entriesV1.toArray()
  }

  async only(): Promise<Entry> {
    const [entry, ...others] = await this.entries()
    if (!entry || others.length > 0) throw new Error('The journal does not hold exactly one entry')
    return entry
  }

  async texts(): Promise<(string | null)[]> {
    // Sorted, so two devices can be compared whatever the order of their rows.
    return (await this.entries()).map((entry) => entry.text).sort()
  }

  tagsOf(entry: Entry): Promise<string[]> {
    return isEntryV1(entry) ? tagTitlesV1(this.db, entry) : tagTitlesV2(this.db, entry)
  }

  /** In the order in which the viewer shows them. */
  filesOf(entry: Entry): Promise<(MediaFileV1 | MediaFileV2)[]> {
    return isEntryV1(entry)
      ? mediaFilesOfEntryV1(this.db, this.id, entry.jId)
      : mediaFilesOfEntryV2(this.db, this.id, entry.id)
  }

  /** The name under which a file was picked, on whichever device. */
  photoOf(file: MediaFileV1 | MediaFileV2): string {
    // A row without an alias is known by its content instead, so a test must give each such photo
    // content that tells it apart.
    if ('alias' in file) return file.alias ?? ''
    const { linkedAccountId, name, googleFId } = file
    // A file without a Google id is looked up as an incoming one.
    const media = { table: 'mediaFilesV1', linkedAccountId, name, incoming: !googleFId } as const
    return String(this.media.bytesOf(media))
  }

  read(entry: Entry): Promise<Entry | undefined> {
    // Reads the row afresh; the result is undefined once the entry is deleted.
    return isEntryV1(entry) ? this.db.entriesV1.get(entry.jId) : this.db.entriesV2.get(entry.id)
  }

  /** What the viewer does when only the preview has been synced. */
  async open(entry: Entry): Promise<Entry | undefined> {
    const account = await this.account()
    // A first-generation entry has nothing to complete, and without an account there is nothing to
    // connect to.
    if (isEntryV1(entry) || !account) return entry
    const kind = this.journal.cloud.src as JournalSource
    // Connecting is passed as a callback, which leaves it to `completeEntry` whether and when a
    // connection is made.
    return completeEntry(this.db, this.id, entry.id, () =>
      connect(new JournalRun(this.environment(), account, kind, () => {})),
    )
  }

  write(text: string, draft: Draft = {}): Promise<string> {
    return this.save(undefined, text, draft)
  }

  /** Gives the id by which every device knows the entry. */
  async save(entry: Entry | undefined, text: string, draft: Draft = {}): Promise<string> {
    await clockMovesOn()
    const { added, removed, seenTags, ...fields } = draft
    // The draft's fields come last and win. An edit whose draft names no tags therefore saves an
    // empty list, not the entry's former tags.
    const input = { entryDate: new Date(), type: 'html' as const, tags: [], text, ...fields }
    // What the user started from, as opposed to what the database holds by now. A new entry has no
    // base.
    const base = entry && {
      text: entry.text,
      type: entry.type,
      entryDate: new Date(entry.dateOfJournal),
      tags: seenTags ?? (await this.tagsOf(entry)),
    }
    // Handed to the save function to run there. If a sync has changed the text since the entry was
    // read, the two rows differ as JSON and the save is refused. A row that is gone passes.
    const precondition = async () => {
      const current = entry && (await this.read(entry))
      if (current && JSON.stringify(current) !== JSON.stringify(entry)) throw new Overtaken()
      // Tags are compared separately, and only if the draft says which ones were seen. Their order
      // counts: `a,b` does not match `b,a`.
      const tags = current && seenTags && (await this.tagsOf(current))
      if (tags && tags.join() !== seenTags.join()) throw new Overtaken()
    }
    if (isSecondGeneration(this.id)) {
      const { id = null, alias } = (entry as EntryV2 | undefined) ?? {}
      const changes = { precondition, base, alias, added, removed: removed as MediaFileV2[] }
      const savedId = await saveEntryV2(this.db, this.id, id, input, this.files, changes)
      // The saved id is this device's own; other devices know the entry by its alias, so the row
      // is read back for it.
      return (await this.db.entriesV2.get(savedId))?.alias ?? ''
    } else {
      const changes = { precondition, base, added, removed: removed as MediaFileV1[] }
      // Null asks for a new entry. In this generation the `jId` itself is what the devices share.
      const jId = (entry as EntryV1 | undefined)?.jId ?? null
      return saveEntryV1(this.db, this.id, jId, input, this.files, changes)
    }
  }

  async star(entry: Entry, favourite = true): Promise<void> {
    // A star is a change by hand too, so it needs its own millisecond.
    await clockMovesOn()
    return isEntryV1(entry)
      ? setFavouriteV1(this.db, this.id, entry.jId, favourite)
      : setFavouriteV2(this.db, this.id, entry.id, favourite)
  }

  /** Gives the entry as it was when it was deleted, if it was still there, and its photos. */
  async delete(entry: Entry): Promise<{ deleted: Entry | undefined; photos: string[] }> {
    const options = { trash: true, media: true }
    const [generation, id] = isEntryV1(entry) ? ['V1', entry.jId] : ['V2', entry.id]
    let deleted: Entry | undefined
    const photos: string[] = []
    // Dexie calls this with the key and the row in the act of deleting. It therefore notes the
    // entry as it was at that moment, which may be newer than the one passed in; without a
    // deletion, nothing is noted.
    const noteEntry = (key: unknown, row: Entry) => {
      if (key === id) deleted = row
    }
    const noteFile = (_: unknown, row: MediaFileV1 | MediaFileV2) => {
      // The name is taken while the row is being deleted, as it may have to be read from the
      // stored content.
      if (row.jId === id) photos.push(this.photoOf(row))
    }
    const entryHook = this.db.table(`entries${generation}`).hook('deleting')
    const fileHook = this.db.table(`mediaFiles${generation}`).hook('deleting')
    entryHook.subscribe(noteEntry)
    fileHook.subscribe(noteFile)
    if (isEntryV1(entry)) await deleteEntryV1(this.db, this.id, entry.jId, this.files, options)
    else await deleteEntryV2(this.db, this.id, entry.id, this.files, options)
    // The hooks belong to the table, so they would otherwise also note later deletions.
    entryHook.unsubscribe(noteEntry)
    fileHook.unsubscribe(noteFile)
    return { deleted, photos }
  }

  private environment(): SyncEnvironment {
    // Fixed for the run: after a restart, an old run still holds its closed database and not the
    // new one.
    const { db } = this
    return {
      db,
      signal: this.cancellation.signal,
      // This and the next three read the device's fields at each call, so a test can change them
      // in the middle of a run.
      isAwaited: () => this.isAwaited,
      isEntryOpen: async () => this.isEntryOpen,
      idToken: async () => this.idToken,
      uid: async () => (this.idToken ? this.journal.user.uid : null),
      passphrase: async (stored) => stored,
      store: async (verb, json) => {
        // Closing the database does not stop writes to the media, so a run from before a restart
        // is stopped here.
        if (db !== this.db) throw new Error('The application has quit')
        return this.media.store(verb, json)
      },
      readMedia: async (media, room) => {
        const bytes = this.media.bytesOf(media)
        if (!bytes) throw new Error('The file is missing')
        // A file of exactly `room` bytes still passes.
        if (bytes.length > room) throw noRoom()
        // Copied because the bytes may be a view into a larger buffer, whose other content must
        // not be passed on.
        return new Uint8Array(bytes).buffer
      },
      upload: (path, data, { customMetadata }) =>
        new HttpClient().request('POST', this.journal.standIns.server.origin + UPLOAD_PATH, data, {
          query: { path, metadata: JSON.stringify(customMetadata) },
          headers: { Authorization: `Bearer ${this.idToken}` },
        }),
      // Records the delay and returns at once, so tests can check the waiting without spending the
      // time.
      wait: async (milliseconds) => void this.waits.push(milliseconds),
      log: (message) => this.log.push(message),
      progress: (progress) => this.progress.push(progress),
    }
  }
}

export async function syncInTurn(...devices: Device[]): Promise<void> {
  // One after the other, so a later device can receive what an earlier one has just sent.
  for (const device of devices) {
    const status = await device.sync()
    // An empty status means success. Undefined, as when the account row is missing, counts as a
    // failure too.
    if (status !== '') throw new Error(`The run failed:\n${device.log.join('\n')}`)
  }
}
