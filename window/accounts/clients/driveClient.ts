import type { PersistRequest, UploadReply } from '@shared/channels/media'
import { z } from '@shared/zodWithoutEval'
import { listOf } from '@window/services/remote/replySchemas'
import { entryReceipt, remoteEntry, remoteFile, syncedDrive } from './records'
import { refusalOf } from './requests'
import type { ChangePage, Changes, EntryUpload, FileUploadFields, RemoteEntry } from './wire'

type SharedCall =
  | 'getDrive'
  | 'invalidateDrive'
  | 'getEntry'
  | 'createEntry'
  | 'updateEntry'
  | 'deleteEntry'
  | 'getFile'
  | 'listFiles'
  | 'deleteFile'

/** Posts a form with a file of the host's media store. Null when no reply came. */
export type StoredFileUploader = (
  request: Required<Pick<PersistRequest, 'url' | 'headers' | 'form'>>,
) => Promise<UploadReply | null>

/** What differs between the sync service and a self-hosted server. */
export interface DriveTransport {
  /** The reply's `data`, with every record named by `id`. Rejects unless the status is "ok". */
  call<Data>(name: SharedCall, data: z.ZodType<Data>, body?: object): Promise<Data>
  changes<List extends keyof Changes>(
    list: List,
    pageToken: string,
  ): Promise<ChangePage<Changes[List]>>
  uploadFile(
    entryId: string,
    bytes: ArrayBuffer,
    fields: FileUploadFields,
    /** If the bytes are those of the store. */
    uploadStored?: StoredFileUploader,
  ): Promise<void>
}

const ALL_FIELDS = ['*']

/** Null in place of the refusal `reason`. */
function unless(reason: string) {
  return (error: unknown): null => {
    if (refusalOf(error) !== reason) throw error
    return null
  }
}

/** The server has another version than the one that the request is based on. */
export class EntryChanged extends Error {}

function throwIfChanged(error: unknown): never {
  throw refusalOf(error) === 'entry_changed' ? new EntryChanged('The entry has changed') : error
}

const nothing = z.unknown().optional()

/** One second-generation drive, wherever it is kept. Every call is safe to repeat. */
export function driveClient({ call, changes, uploadFile }: DriveTransport) {
  /** A row that took over another entry's answer would stand for that one from then on. */
  async function getEntry(entryId: string): Promise<RemoteEntry> {
    const entry = await call('getEntry', remoteEntry, { entryId, fields: ALL_FIELDS })
    if (entry.id !== entryId) throw new Error('The server sent another entry')
    return entry
  }

  return {
    changes,
    uploadFile,
    profile: () => call('getDrive', syncedDrive, { fields: ALL_FIELDS }),
    invalidate: () => call('invalidateDrive', nothing),

    getEntry,
    /** Null when the server no longer has the entry. */
    findEntry: (entryId: string) => getEntry(entryId).catch(unless('entry_not_found')),
    /** An alias that the server knows makes no entry, and changes none. */
    createEntry: (alias: string, entry: EntryUpload) =>
      call('createEntry', entryReceipt, { ...entry, alias }),
    /** Null when the server no longer has the entry. Rejects with `EntryChanged`. */
    updateEntry: (entryId: string, baseVersion: number, entry: EntryUpload) =>
      call('updateEntry', entryReceipt, { ...entry, entryId, baseVersion })
        .catch(unless('entry_not_found'))
        .catch(throwIfChanged),
    /** Takes the entry's files with it. Rejects with `EntryChanged`, also if it has others. */
    deleteEntry: (entryId: string, baseVersion: number, fileIds: string[]) =>
      call('deleteEntry', nothing, { entryId, baseVersion, fileIds })
        .catch(unless('entry_not_found'))
        .catch(throwIfChanged),

    getFile: (fileId: string) => call('getFile', remoteFile, { fileId, fields: ALL_FIELDS }),
    listFiles: (entryId: string) =>
      call('listFiles', listOf(remoteFile), { entryId, fields: ALL_FIELDS }),
    deleteFile: (fileId: string) =>
      call('deleteFile', nothing, { fileId }).catch(unless('file_not_found')),
  }
}

export type DriveClient = ReturnType<typeof driveClient>
