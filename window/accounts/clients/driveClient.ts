import { z } from '@shared/zodWithoutEval'
import { listOf } from '@window/services/replySchemas'
import { entryReceipt, remoteEntry, remoteFile, syncDriveProfile } from './records'
import { refusalOf } from './requests'
import type { ChangePage, Changes, EntryUpload, FileUploadFields } from './wire'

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

/** What differs between the sync service and a self-hosted server. */
export interface DriveTransport {
  /** The reply's `data`, with every record named by `id`. Rejects unless the status is "ok". */
  call<Data>(name: SharedCall, data: z.ZodType<Data>, body?: object): Promise<Data>
  changes<List extends keyof Changes>(
    list: List,
    pageToken: string,
  ): Promise<ChangePage<Changes[List]>>
  uploadFile(entryId: string, bytes: ArrayBuffer, fields: FileUploadFields): Promise<void>
}

const ALL_FIELDS = ['*']

/** Null in place of the refusal `reason`. */
function unless(reason: string) {
  return (error: unknown): null => {
    if (refusalOf(error) !== reason) throw error
    return null
  }
}

const nothing = z.unknown().optional()

/** One second-generation drive, wherever it is kept. Every call is safe to repeat. */
export function driveClient({ call, changes, uploadFile }: DriveTransport) {
  return {
    changes,
    uploadFile,
    profile: () => call('getDrive', syncDriveProfile, { fields: ALL_FIELDS }),
    invalidate: () => call('invalidateDrive', nothing),

    getEntry: (entryId: string) => call('getEntry', remoteEntry, { entryId, fields: ALL_FIELDS }),
    /** An alias that the server has seen names the entry it made then. */
    createEntry: (alias: string, entry: EntryUpload) =>
      call('createEntry', entryReceipt, { ...entry, alias }),
    /** Null when the server no longer has the entry. */
    updateEntry: (entryId: string, entry: EntryUpload) =>
      call('updateEntry', entryReceipt, { ...entry, entryId }).catch(unless('entry_not_found')),
    deleteEntry: (entryId: string) =>
      call('deleteEntry', nothing, { entryId }).catch(unless('entry_not_found')),

    getFile: (fileId: string) => call('getFile', remoteFile, { fileId, fields: ALL_FIELDS }),
    listFiles: (entryId: string) =>
      call('listFiles', listOf(remoteFile), { entryId, fields: ALL_FIELDS }),
    deleteFile: (fileId: string) =>
      call('deleteFile', nothing, { fileId }).catch(unless('file_not_found')),
  }
}

export type DriveClient = ReturnType<typeof driveClient>
