/*
 * Keeps one journal's entries, files, tags and deletion notes in memory, each kind in its own
 * ChangeLog. A write first checks versions, limits and encryption as they apply, then puts a fresh
 * record at the end of its log, where a reader paging by position meets it again. Deleting an
 * entry, file or tag through the drive leaves a note in the log of deletions. One counter numbers
 * the ids of entries, files and tags, and another the entry versions. Failed checks end in
 * `refuse`, which does not return.
 */
import { randomUUID } from 'node:crypto'
import type { EntryUpload, FileUploadFields, RemoteDeletion } from '@window/accounts/clients/wire'
import type { RemoteTag } from '@window/accounts/clients/wire'
import type { DriveKeys } from '@window/accounts/keys/driveCipher'
import { refuse } from '../frame/exchange'
import { ChangeLog } from './changeLog'

/**
 * The upload as it was sent, except that tag names have become tag ids and the upload ids are
 * collected.
 */
export interface StoredEntry extends Omit<EntryUpload, 'tags' | 'uploadId'> {
  id: string
  alias: string
  /**
   * Drawn from a counter for the whole drive, so an entry's versions grow but need not be
   * consecutive.
   */
  version: number
  updatedAt: string
  /**
   * May name tags deleted since; `tagsOf` skips those.
   */
  tagIds: string[]
  uploadIds: string[]
}

export interface StoredFile extends FileUploadFields {
  id: string
  entryRef: string
  createdAt: string
  bytes: Buffer
  /** Stands for the signature in a download address. */
  secret: string
}

/**
 * Being unencrypted, these defaults are refused by an encrypted drive unless `add` is given
 * `encrypted: true`.
 */
const BLANK_ENTRY: EntryUpload = {
  activity: 0,
  address: '',
  dateOfJournal: '2024-03-01T12:00:00.000Z',
  encrypted: false,
  favourite: false,
  location: null,
  music: null,
  previewText: '',
  sentiment: 0,
  tags: [],
  text: '',
  timezone: 'UTC',
  type: 'html',
  weather: null,
}

/** The server's side of one second-generation journal. */
export class Drive {
  readonly entries = new ChangeLog<StoredEntry>()
  readonly files = new ChangeLog<StoredFile>()
  readonly tags = new ChangeLog<RemoteTag>()
  readonly deletions = new ChangeLog<RemoteDeletion>()
  /** User ids, the owner's first. */
  members: string[] = []
  primary = false
  encryption: DriveKeys | null = null
  legacy: { interval: number; trusteeEmails: string[] } | null = null
  /**
   * Zero means no limit.
   */
  entriesCountLimit = 0
  filesStorageSizeLimit = 0
  /**
   * Counts records, not positions: holes in a log do not use up a page.
   */
  pageSize = 100
  /** Change lists carry only the preview of a text longer than this. */
  listedTextLimit = 100_000
  /**
   * Aliases of deleted entries stay here, so a hit must still be looked up in `entries`.
   */
  private readonly idsByAlias = new Map<string, string>()
  private lastId = 0
  private latestVersion = 0

  constructor(
    readonly id: string,
    public displayName: string,
  ) {}

  entry(id: string): StoredEntry {
    return this.entries.get(id) ?? refuse('entry_not_found', 404)
  }

  file(id: string): StoredFile {
    return this.files.get(id) ?? refuse('file_not_found', 404)
  }

  filesOf(entryId: string): StoredFile[] {
    // Positions are compared as numbers because those from a form are text, and as text "10" would
    // sort before "9".
    const files = this.files.all().filter((file) => file.entryRef === entryId)
    return files.sort((a, b) => Number(a.position) - Number(b.position))
  }

  tagsOf(entry: StoredEntry): RemoteTag[] {
    return entry.tagIds.flatMap((id) => this.tags.get(id) ?? [])
  }

  /** An entry as another device would have written it. */
  add(fields: Partial<EntryUpload> = {}): StoredEntry {
    const previewText = fields.text?.slice(0, 256) ?? ''
    return this.createEntry(randomUUID(), { ...BLANK_ENTRY, previewText, ...fields })
  }

  /** The living entry that was made under the alias. */
  entryNamed(alias: string): StoredEntry | undefined {
    return this.entries.get(this.idsByAlias.get(alias) ?? '')
  }

  /**
   * Does not look for an earlier entry with the alias; the caller does that. The alias is recorded
   * only after `store` has accepted the upload.
   */
  createEntry(alias: string, upload: EntryUpload): StoredEntry {
    if (this.entriesCountLimit && this.entries.size >= this.entriesCountLimit) {
      refuse('entries_limit_exceeded', 403)
    }
    const entry = this.store({ id: this.newId('entry'), alias, uploadIds: [] }, upload)
    this.idsByAlias.set(alias, entry.id)
    return entry
  }

  /**
   * The upload replaces all content. If the entry has moved from version 3 to 5, an update based
   * on 3 gets a 409.
   */
  updateEntry(id: string, baseVersion: number, upload: EntryUpload): StoredEntry {
    return this.store(this.entryAt(id, baseVersion), upload)
  }

  /**
   * Without a base version the present one is used, so the version check passes.
   */
  deleteEntry(id: string, baseVersion = this.entry(id).version, fileIds?: string[]): void {
    const { alias } = this.entryAt(id, baseVersion)
    const files = this.filesOf(id)
    // The caller lists the files it knows of. One it has not seen stops the deletion, while ids of
    // files already gone do no harm.
    if (fileIds && !files.every((file) => fileIds.includes(file.id))) refuse('entry_changed', 409)
    // These files get no notes of their own; the entry's note covers them.
    for (const file of files) this.files.delete(file.id)
    this.entries.delete(id)
    this.deletions.put({ id, type: 'entry', alias })
  }

  /** A second upload under the same alias changes nothing. */
  addFile(entryRef: string, bytes: Buffer, fields: FileUploadFields): StoredFile {
    this.entry(entryRef)
    if (Boolean(this.encryption) !== Boolean(fields.iv)) refuse('encryption_mismatch')
    const known = this.filesOf(entryRef).find((file) => file.alias === fields.alias)
    const origin = { createdAt: new Date().toISOString(), secret: randomUUID() }
    return (
      known ?? this.files.put({ ...fields, ...origin, id: this.newId('file'), entryRef, bytes })
    )
  }

  deleteFile(id: string): void {
    const { entryRef, alias } = this.file(id)
    this.files.delete(id)
    this.deletions.put({ id, type: 'file', entryRef, alias })
  }

  renameTag(id: string, name: string): void {
    this.tag(id)
    // A free name falls back to the tag's own id and passes, as does the tag's present name. Only
    // another tag's name is refused.
    if ((this.tagNamed(name)?.id ?? id) !== id) refuse('tag_exists', 409)
    this.tags.put({ id, name })
  }

  deleteTag(id: string): void {
    this.tag(id)
    this.tags.delete(id)
    this.deletions.put({ id, type: 'tag' })
  }

  /** Gives a function that restores the present state. No id or version is given out again. */
  backUp(): () => void {
    // Covers records and aliases only: members, encryption, limits and the two counters stay as
    // they are on a restore.
    const logs = [this.entries, this.files, this.tags, this.deletions]
    const restores = logs.map((log) => log.backUp())
    const idsByAlias = new Map(this.idsByAlias)
    return () => {
      for (const restore of restores) restore()
      this.idsByAlias.clear()
      for (const [alias, id] of idsByAlias) this.idsByAlias.set(alias, id)
    }
  }

  private entryAt(id: string, version: number): StoredEntry {
    const entry = this.entry(id)
    return entry.version === version ? entry : refuse('entry_changed', 409)
  }

  private store(before: Pick<StoredEntry, 'id' | 'alias' | 'uploadIds'>, upload: EntryUpload) {
    const { tags, tagIds: knownIds = [], uploadId, ...fields } = upload
    if (typeof fields.text !== 'string') refuse('text_required')
    if (Boolean(this.encryption) !== fields.encrypted) refuse('encryption_mismatch')
    // Given tag ids are all checked before the next line makes any tag, so an unknown id leaves no
    // new tags behind.
    const known = tags.map((_, at) => knownIds[at] && this.tag(knownIds[at]))
    // Id first, then name, then a new tag. Tags are added as the list is walked, so `['a', 'a']`
    // makes one tag and finds it again.
    const named = tags.map((name, at) => known[at] || this.tagNamed(name) || this.addTag(name))
    const tagIds = [...new Set(named.map((tag) => tag.id))]
    const { id, alias } = before
    // Keeps the latest twelve, oldest first.
    const uploadIds = [...before.uploadIds, ...(uploadId ? [uploadId] : [])].slice(-12)
    const now = { version: ++this.latestVersion, updatedAt: new Date().toISOString() }
    return this.entries.put({ ...fields, id, alias, ...now, tagIds, uploadIds })
  }

  private tag(id: string): RemoteTag {
    return this.tags.get(id) ?? refuse('tag_not_found', 404)
  }

  private addTag(name: string): RemoteTag {
    return this.tags.put({ id: this.newId('tag'), name })
  }

  private tagNamed(name: string): RemoteTag | undefined {
    return this.tags.all().find((tag) => tag.name === name)
  }

  private newId(kind: string): string {
    return `${kind}${++this.lastId}`
  }
}
