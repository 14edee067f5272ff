import { resolveConfig } from '@shared/config/publicConfig'
import { JournalDatabase } from '@shared/journal/database'
import { isEntryV1, isSecondGeneration } from '@shared/journal/generation'
import { createMediaStore } from '@shared/journal/mediaStore'
import type {
  EntryInput,
  EntryV1,
  EntryV2,
  MediaFileV1,
  MediaFileV2,
} from '@shared/journal/records'
import { tagTitlesV1, tagTitlesV2 } from '@shared/journal/tags'
import { deleteEntryV1, saveEntryV1 } from '@shared/journal/v1/entries'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { deleteEntryV2, saveEntryV2 } from '@shared/journal/v2/entries'
import { mediaFilesOfEntryV2 } from '@shared/journal/v2/media'
import type { SyncEnvironment } from '@window/accounts/sync/environment'
import { syncAllAccounts } from '@window/accounts/sync/syncAllAccounts'
import { config } from '@window/services/config'
import { HttpClient } from '@window/services/http'
import type { SyncProgress } from '@window/services/sessionState'
import { Dexie } from 'dexie'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import { linkedAccountOf, UPLOAD_PATH, type Journal } from './journal'
import { MemoryMedia } from './memoryMedia'

export type Entry = EntryV1 | EntryV2

export interface Draft extends Partial<EntryInput> {
  added?: string[]
  removed?: (MediaFileV1 | MediaFileV2)[]
}

/** One installation in Node: the real entry functions, sync and clients, without a window. */
export class Device {
  readonly db: JournalDatabase
  readonly media = new MemoryMedia()
  readonly log: string[] = []
  readonly progress: SyncProgress[] = []
  /** The delays that the sync asked for. None of them is served. */
  readonly waits: number[] = []
  idToken: string | null
  private readonly files = createMediaStore(this.media.store)
  private readonly id: string
  private cancellation = new AbortController()

  private constructor(private readonly journal: Journal) {
    Object.assign(Dexie.dependencies, { indexedDB: new IDBFactory(), IDBKeyRange })
    Object.assign(config, resolveConfig(journal.standIns.env, { version: '0', build: 'linux' }))
    this.db = new JournalDatabase()
    this.id = journal.cloud.linkedAccountId
    this.idToken = journal.standIns.users.issueToken(journal.user)
  }

  static async link(journal: Journal, passphrase?: string): Promise<Device> {
    const device = new Device(journal)
    await device.db.linkedAccounts.add({ ...linkedAccountOf(journal.cloud), passphrase })
    return device
  }

  /** Makes one run and gives its status. */
  async sync(): Promise<string | undefined> {
    this.cancellation = new AbortController()
    await syncAllAccounts(this.environment())
    return (await this.account())?.lastSyncStatus
  }

  cancel(): void {
    this.cancellation.abort()
  }

  account() {
    return this.db.linkedAccounts.get(this.journal.cloud.id)
  }

  async entries(): Promise<Entry[]> {
    return isSecondGeneration(this.id) ? this.db.entriesV2.toArray() : this.db.entriesV1.toArray()
  }

  async only(): Promise<Entry> {
    const [entry, ...others] = await this.entries()
    if (!entry || others.length > 0) throw new Error('The journal does not hold exactly one entry')
    return entry
  }

  async texts(): Promise<(string | null)[]> {
    return (await this.entries()).map((entry) => entry.text).sort()
  }

  tagsOf(entry: Entry): Promise<string[]> {
    return isEntryV1(entry) ? tagTitlesV1(this.db, entry) : tagTitlesV2(this.db, entry)
  }

  filesOf(entry: Entry): Promise<(MediaFileV1 | MediaFileV2)[]> {
    return isEntryV1(entry)
      ? mediaFilesOfEntryV1(this.db, this.id, entry.jId)
      : mediaFilesOfEntryV2(this.db, this.id, entry.id)
  }

  /** The name under which a file was picked, on whichever device. */
  photoOf(file: MediaFileV1 | MediaFileV2): string {
    if ('alias' in file) return file.alias ?? ''
    const { linkedAccountId, name, googleFId } = file
    const media = { table: 'mediaFilesV1', linkedAccountId, name, incoming: !googleFId } as const
    return String(this.media.bytesOf(media))
  }

  write(text: string, draft: Draft = {}): Promise<void> {
    return this.save(undefined, text, draft)
  }

  async save(entry: Entry | undefined, text: string, draft: Draft = {}): Promise<void> {
    const { added, removed, ...fields } = draft
    const input = { entryDate: new Date(), type: 'html' as const, tags: [], text, ...fields }
    if (isSecondGeneration(this.id)) {
      const changes = { added, removed: removed as MediaFileV2[] | undefined }
      const id = (entry as EntryV2 | undefined)?.id ?? null
      await saveEntryV2(this.db, this.id, id, input, this.files, changes)
    } else {
      const changes = { added, removed: removed as MediaFileV1[] | undefined }
      const jId = (entry as EntryV1 | undefined)?.jId ?? null
      await saveEntryV1(this.db, this.id, jId, input, this.files, changes)
    }
  }

  delete(entry: Entry): Promise<void> {
    const options = { trash: true, media: true }
    return isEntryV1(entry)
      ? deleteEntryV1(this.db, this.id, entry.jId, this.files, options)
      : deleteEntryV2(this.db, this.id, entry.id, this.files, options)
  }

  private environment(): SyncEnvironment {
    return {
      db: this.db,
      signal: this.cancellation.signal,
      idToken: async () => this.idToken,
      uid: async () => (this.idToken ? this.journal.user.uid : null),
      passphrase: async (stored) => stored,
      store: this.media.store,
      readMedia: async (media) => {
        const bytes = this.media.bytesOf(media)
        if (!bytes) throw new Error('The file is missing')
        return new Uint8Array(bytes).buffer
      },
      upload: (path, data, { customMetadata }) =>
        new HttpClient().request('POST', this.journal.standIns.server.origin + UPLOAD_PATH, data, {
          query: { path, metadata: JSON.stringify(customMetadata) },
          headers: { Authorization: `Bearer ${this.idToken}` },
        }),
      wait: async (milliseconds) => void this.waits.push(milliseconds),
      log: (message) => this.log.push(message),
      progress: (progress) => this.progress.push(progress),
    }
  }
}

export async function syncInTurn(...devices: Device[]): Promise<void> {
  for (const device of devices) {
    const status = await device.sync()
    if (status !== '') throw new Error(`The run failed:\n${device.log.join('\n')}`)
  }
}
