import type { PersistRequest } from '@shared/channels/media'
import type { StoredMedia } from '@shared/fileAddresses'
import type { JournalDatabase } from '@shared/journal/database'
import type { MediaStoreVerb } from '@shared/journal/mediaStore'
import type { SyncProgress } from '@window/services/sessionState'
import type { StorageUploader } from '../clients/syncServiceDrive'

export type StoreVerb =
  | MediaStoreVerb
  | 'persistResource'
  | 'copyPersistedFile'
  | 'movePersistedIncomingFileAfterUploaded'
  | 'uploadPersistedIncomingFile'

export type StoreFields = Omit<PersistRequest, 'baseFolder'>

/** All that a run needs from outside. The worker gets most of it by asking the window. */
export interface SyncEnvironment {
  db: JournalDatabase
  /** Aborted when the run is cancelled. */
  signal: AbortSignal
  /** Whether another run is wanted already: something was saved since this one began. */
  isAwaited(): boolean
  /** Also behind the lock, and after a crash. */
  isEntryOpen(): Promise<boolean>
  idToken(): Promise<string | null>
  uid(): Promise<string | null>
  /** The plain form of a stored passphrase. */
  passphrase(stored: string): Promise<string | null>
  /** One of the host's media store channels; `json` is a `PersistRequest`. */
  store(verb: StoreVerb, json: string): Promise<unknown>
  /** Rejects, and reads nothing, when the drive has less `room` than the file takes. */
  readMedia(media: StoredMedia, room: number): Promise<ArrayBuffer>
  upload: StorageUploader
  wait(milliseconds: number): Promise<void>
  log(message: string, isError: boolean): void
  progress(progress: SyncProgress): void
}
