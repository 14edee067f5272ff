import type { SavedChange } from '@shared/journal/followedDatabase'
import type { SyncProgress } from '@window/services/sessionState'
import type { UploadMetadata } from '../../clients/syncServiceDrive'
import type { StoreVerb } from '../environment'

/** What the worker asks the window. For a store verb, `val` is the JSON of a `PersistRequest`. */
export type WorkerRequest =
  | { type: 'idToken' | 'uid' | 'isEntryOpen' | 'clearLog' }
  | { type: 'passphrase' | StoreVerb; val: string }
  | { type: 'upload'; val: { path: string; metadata: UploadMetadata }; data: ArrayBuffer }

/** From the worker to the window. */
export type SyncWorkerMessage =
  | (WorkerRequest & { bridgerId: number })
  | { type: 'progress'; val: SyncProgress }
  | { type: 'saved'; val: SavedChange }
  | { type: 'log'; message: string; isError: boolean }
  /** A journal tells how its run has ended, unless there was no room even for that. */
  | { type: 'finished'; isUnsaved: boolean }

/** From the window to the worker. */
export type SyncWindowMessage =
  | { type: 'start' | 'hurry' | 'cancel' }
  | { type: 'answer'; bridgerId: number; val: unknown }
  | { type: 'failure'; bridgerId: number; val: string }
