// The records that the sync service and self-hosted servers exchange with us. `records.ts` reads them.
import type { EntryV2Payload } from '@shared/journal/v2/payload'
import type { ServerEntry, ServerFile } from '@shared/journal/v2/serverEntries'
import type { DriveKeys } from '../keys/driveCipher'

export interface SyncDriveMember {
  uid: string
  displayName?: string | null
  photoURL?: string | null
}

/** Holds the fields that were asked for. A limit of 0, or none, means unlimited. */
export interface SyncDriveProfile {
  id: string
  displayName?: string
  owner?: SyncDriveMember & { primary?: boolean }
  users?: SyncDriveMember[]
  filesStorageSize?: number
  filesStorageSizeLimit?: number
  entriesCount?: number
  entriesCountLimit?: number
  legacy?: { interval?: number; trusteeEmails?: string[] } | null
  encryption?: DriveKeys | null
}

export type VariantSize = 'small' | 'medium' | 'large' | 'original'

export interface FileVariant {
  /** A signed download address that needs no other authorisation. */
  path: string
  /** With its dot. */
  ext: string
  /** These two are present when the bytes are encrypted. */
  encryptedSharedKey?: string
  iv?: string
}

export interface RemoteFile extends ServerFile {
  id: string
  /** The id of the file's entry. */
  entryRef: string
  position: number
  variants?: Partial<Record<VariantSize, FileVariant>>
}

export interface RemoteTag {
  id: string
  name: string
}

export interface RemoteEntry extends ServerEntry {
  id: string
  version: number
  encrypted?: boolean
  encryptedLocation?: string | null
  tags?: RemoteTag[]
  files?: RemoteFile[]
}

export interface RemoteDeletion {
  id: string
  type: 'entry' | 'file' | 'tag'
  /** Comes with a file. */
  entryRef?: string
  /** Comes with a file and with an entry. */
  alias?: string | null
}

export interface EntryUpload extends EntryV2Payload {
  /** Of `tags`, in the same order. "" for one that the server has yet to name. */
  tagIds?: string[]
  previewText: string
  encrypted: boolean
  /** Each change of the entry has its own, which stays when the upload is repeated. */
  uploadId?: string
  /** On an encrypted drive, the JSON of `location` as an encrypted text; `location` is null. */
  encryptedLocation?: string | null
}

export interface EntryReceipt {
  id: string
  version: number
  updatedAt: string
  tags?: RemoteTag[]
  /** Set when the alias named an entry that was there already, which is left as it was. */
  existed?: boolean
}

/** Texts only, since cloud storage keeps them as an object's custom metadata. */
export type FileUploadFields = {
  alias: string
  ext: string
  mimeType: string
  position: string
  fileMetadataDate: string
  encryptedSharedKey?: string
  iv?: string
}

/** What each change list holds. */
export interface Changes {
  entryChanges: RemoteEntry
  fileChanges: RemoteFile
  tagChanges: RemoteTag
  deletionChanges: RemoteDeletion
}

export interface ChangePage<Item> {
  items: Item[]
  /** Where the next request goes on, now or in a later run. */
  pageToken: string
  hasMore: boolean
}
