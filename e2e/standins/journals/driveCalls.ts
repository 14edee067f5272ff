// What the sync service and a self-hosted server answer alike.
import type { EntryUpload, FileVariant, RemoteFile } from '@window/accounts/clients/wire'
import { bytesResponse, refuse } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import type { Drive, StoredEntry, StoredFile } from './drive'

/** The fields of all calls; each reads its own. */
export interface DriveRequest extends EntryUpload {
  syncDriveId: string
  entryId: string
  fileId: string
  tagId: string
  alias: string
  /**
   * The version the caller last saw; a different present version means a conflict.
   */
  baseVersion: number
  fileIds: string[]
  name: string
  fields: string[]
  /**
   * A position in a log, written as text.
   */
  lastId?: string
  /**
   * Also a position in a log, not a time of day.
   */
  timestamp?: number
}

/**
 * Sizes are added up afresh on each call from the files that still exist, so deletions count at
 * once.
 */
export function usageOf(drive: Drive) {
  const { id, displayName, encryption, entriesCountLimit, filesStorageSizeLimit } = drive
  const filesStorageSize = drive.files.all().reduce((sum, file) => sum + file.bytes.length, 0)
  const usage = { entriesCount: drive.entries.size, filesStorageSize }
  return { id, displayName, encryption, entriesCountLimit, filesStorageSizeLimit, ...usage }
}

/**
 * Pages through tags by log position. With three tags and a page size of two, the first page gives
 * `nextId` "2" and the second starts after that position. An empty `nextId` ends the list.
 */
export function tagPage(drive: Drive, lastId = '') {
  const { items, position, hasMore } = drive.tags.after(Number(lastId), drive.pageSize)
  const entries = drive.entries.all()
  const tags = items.map((tag) => ({
    ...tag,
    entriesCount: entries.filter(({ tagIds }) => tagIds.includes(tag.id)).length,
  }))
  return { tags, nextId: hasMore ? String(position) : '' }
}

/** `prefix` is where the signed download addresses of the drives in `drives` lie. */
export function driveCalls(server: StandInServer, prefix: string, drives: Map<string, Drive>) {
  // An unknown drive yields undefined, which differs even from the null of an absent signature, so
  // it ends in a 403. An unknown file in a known drive is a 404.
  server.route('GET', new RegExp(`^${prefix}/([^/]+)/([^/]+)$`), (request, [driveId, fileId]) => {
    const file = drives.get(driveId ?? '')?.file(fileId ?? '')
    if (file?.secret !== request.url.searchParams.get('signature')) refuse('forbidden', 403)
    return bytesResponse(file.bytes, file.mimeType)
  })

  /** A picture stands for its own reduced sizes. Nothing can be made of encrypted bytes. */
  function fileRecord(drive: Drive, file: StoredFile): RemoteFile {
    // The bytes and the bare secret must stay out of the record. The key and `iv` move into the
    // variant they belong to.
    const { bytes: _bytes, secret, encryptedSharedKey, iv, ...fields } = file
    const path = `${server.origin}${prefix}/${drive.id}/${file.id}?signature=${secret}`
    const original: FileVariant = { path, ext: file.ext, encryptedSharedKey, iv }
    const canReduce = !iv && file.mimeType.startsWith('image/')
    // All sizes share one address, so a client gets the full picture whichever it asks for.
    const reduced = canReduce ? { small: original, medium: original, large: original } : {}
    return { ...fields, position: Number(file.position), variants: { ...reduced, original } }
  }

  const filesOf = (drive: Drive, entryId: string) =>
    drive.filesOf(entryId).map((file) => fileRecord(drive, file))

  function entryRecord(drive: Drive, entry: StoredEntry) {
    const { tagIds: _tagIds, ...fields } = entry
    return { ...fields, tags: drive.tagsOf(entry), files: filesOf(drive, entry.id) }
  }

  // The answer to a write. It includes the tags so that the caller learns the ids of those just
  // made from names.
  function receipt(drive: Drive, entry: StoredEntry) {
    const { id, version, updatedAt } = entry
    return { id, version, updatedAt, tags: drive.tagsOf(entry) }
  }

  // Strips the fields that only address the call; `store` spreads whatever is left into the entry.
  // An alias may remain, since `store` puts the entry's own over it.
  function uploadOf({
    syncDriveId: _drive,
    entryId: _entry,
    baseVersion: _base,
    ...upload
  }: DriveRequest) {
    return upload
  }

  function createEntry(drive: Drive, body: DriveRequest) {
    const alias = body.alias || refuse('alias_required')
    // Makes a repeated request harmless: the existing entry comes back unchanged, marked
    // `existed`. Once that entry is deleted, the alias makes a new one.
    const known = drive.entryNamed(alias)
    if (known) return { ...receipt(drive, known), existed: true }
    return receipt(drive, drive.createEntry(alias, uploadOf(body)))
  }

  // The keys are also looked up in the path tables of both servers, so a call added or renamed
  // here needs a path in each.
  const calls = {
    invalidateDrive: () => undefined,
    getEntry: (drive, { entryId }) => entryRecord(drive, drive.entry(entryId)),
    createEntry,
    updateEntry: (drive, body) =>
      receipt(drive, drive.updateEntry(body.entryId, body.baseVersion, uploadOf(body))),
    deleteEntry: (drive, { entryId, baseVersion, fileIds }) =>
      drive.deleteEntry(entryId, baseVersion, fileIds),
    getFile: (drive, { fileId }) => fileRecord(drive, drive.file(fileId)),
    // Goes through `drive.entry` so that an unknown entry is a 404 and not an empty list.
    listFiles: (drive, { entryId }) => filesOf(drive, drive.entry(entryId).id),
    deleteFile: (drive, { fileId }) => drive.deleteFile(fileId),
    renameTag: (drive, { tagId, name }) => drive.renameTag(tagId, name),
    deleteTag: (drive, { tagId }) => drive.deleteTag(tagId),
  } satisfies Record<string, (drive: Drive, body: DriveRequest) => unknown>

  // Each list takes the position to start after and returns the position reached. Both servers
  // build their own paging fields from that.
  const changeLists = {
    entryChanges(drive: Drive, start: number) {
      const page = drive.entries.after(start, drive.pageSize)
      // A text over the limit is given as undefined, which leaves the reader its `previewText`;
      // `getEntry` returns the text whole.
      const items = page.items.map((entry) => ({
        ...entryRecord(drive, entry),
        text: (entry.text?.length ?? 0) > drive.listedTextLimit ? undefined : entry.text,
      }))
      return { ...page, items }
    },
    fileChanges(drive: Drive, start: number) {
      const page = drive.files.after(start, drive.pageSize)
      return { ...page, items: page.items.map((file) => fileRecord(drive, file)) }
    },
    tagChanges: (drive: Drive, start: number) => drive.tags.after(start, drive.pageSize),
    deletionChanges: (drive: Drive, start: number) => drive.deletions.after(start, drive.pageSize),
  }

  return { calls: entriesOf(calls), changeLists: entriesOf(changeLists) }
}

/**
 * `Object.entries` types keys as plain strings. The cast keeps their literal names, which the
 * servers need to index their path tables.
 */
function entriesOf<Table extends object>(table: Table) {
  return Object.entries(table) as [keyof Table, Table[keyof Table]][]
}
