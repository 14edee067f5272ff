import type { ChangePage, Changes, EntryReceipt, EntryUpload, FileUploadFields } from './wire'
import type { RemoteEntry, RemoteFile, SyncDriveProfile } from './wire'
import { refusalOf } from './requests'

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
  call<Data>(name: SharedCall, body?: object): Promise<Data>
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

function checkReceipt(receipt: EntryReceipt | undefined): EntryReceipt {
  if (receipt?.id && typeof receipt.version === 'number') return receipt
  throw new Error('The server did not confirm the entry')
}

/** One second-generation drive, wherever it is kept. Every call is safe to repeat. */
export function driveClient({ call, changes, uploadFile }: DriveTransport) {
  return {
    changes,
    uploadFile,
    profile: () => call<SyncDriveProfile>('getDrive', { fields: ALL_FIELDS }),
    invalidate: () => call('invalidateDrive'),

    getEntry: (entryId: string) => call<RemoteEntry>('getEntry', { entryId, fields: ALL_FIELDS }),
    /** An alias that the server has seen names the entry it made then. */
    createEntry: (alias: string, entry: EntryUpload) =>
      call<EntryReceipt>('createEntry', { ...entry, alias }).then(checkReceipt),
    /** Null when the server no longer has the entry. */
    updateEntry: (entryId: string, entry: EntryUpload) =>
      call<EntryReceipt>('updateEntry', { ...entry, entryId }).then(
        checkReceipt,
        unless('entry_not_found'),
      ),
    deleteEntry: (entryId: string) =>
      call('deleteEntry', { entryId }).catch(unless('entry_not_found')),

    getFile: (fileId: string) => call<RemoteFile>('getFile', { fileId, fields: ALL_FIELDS }),
    listFiles: (entryId: string) =>
      call<RemoteFile[]>('listFiles', { entryId, fields: ALL_FIELDS }),
    deleteFile: (fileId: string) => call('deleteFile', { fileId }).catch(unless('file_not_found')),
  }
}

export type DriveClient = ReturnType<typeof driveClient>
