import { isEntryDate } from '@shared/journal/dates'
import { z } from '@shared/zodWithoutEval'
import {
  flag,
  line,
  listOf,
  number,
  optional,
  picture,
  readable,
  shortList,
  text,
} from '@window/services/remote/replySchemas'
import type { Changes, EntryReceipt, RemoteEntry, RemoteFile, RemoteTag } from './wire'
import type { RemoteDeletion, SyncDriveProfile } from './wire'

export const driveKeys = z.object({ publicKey: z.string(), encryptedPrivateKey: z.string() })

const member = z.object({
  uid: text,
  displayName: optional(line),
  photoURL: optional(picture),
  primary: optional(flag),
})

/** The keys are read strictly: taken for absent, they would have entries sent in the clear. */
const driveState = z.object({
  id: text.catch(''),
  displayName: optional(line),
  owner: optional(member),
  users: optional(shortList(member)),
  filesStorageSize: optional(number),
  filesStorageSizeLimit: optional(number),
  entriesCount: optional(number),
  entriesCountLimit: optional(number),
  encryption: driveKeys.nullish(),
})

/** What a sync needs to know of a drive. */
export const syncedDrive: z.ZodType<SyncDriveProfile> = driveState

/** With the plan, which is read strictly too: taken for absent, it would be replaced. */
export const syncDriveProfile: z.ZodType<SyncDriveProfile> = driveState.extend({
  legacy: readable(
    z.object({ interval: readable(number), trusteeEmails: readable(shortList(line)) }),
  ),
})

const variant = z.object({
  path: z.string(),
  ext: text.catch(''),
  encryptedSharedKey: optional(text),
  iv: optional(text),
})

export const remoteFile: z.ZodType<RemoteFile> = z.object({
  id: text.catch(''),
  entryRef: text.catch(''),
  alias: text.nullish().catch(null),
  fileMetadataDate: text.catch(''),
  createdAt: text.catch(''),
  mimeType: text.catch(''),
  ext: text.catch(''),
  position: number.catch(0),
  variants: optional(
    z.object({
      small: optional(variant),
      medium: optional(variant),
      large: optional(variant),
      original: optional(variant),
    }),
  ),
})

const remoteTag: z.ZodType<RemoteTag> = z.object({ id: text, name: text })

/** Other programs may count the milliseconds since 1970. */
const date = z.union([
  z.string(),
  z
    .number()
    .refine(isEntryDate)
    .transform((time) => new Date(time).toISOString()),
])

/**
 * Without its text, or without knowing whether that is encrypted, an entry cannot be read. Every
 * other field does without its value.
 */
export const remoteEntry: z.ZodType<RemoteEntry> = z.object({
  id: text,
  text: text.nullish(),
  encrypted: readable(flag),
  dateOfJournal: date.catch(''),
  updatedAt: text.catch(''),
  version: number.catch(0),
  alias: text.nullish().catch(null),
  previewText: optional(text),
  type: optional(z.enum(['html', 'markdown', ''])),
  timezone: optional(text),
  address: optional(text),
  location: optional(z.object({ lat: optional(number), lng: optional(number) })),
  encryptedLocation: optional(text),
  uploadIds: optional(listOf(text)),
  activity: optional(number),
  sentiment: optional(number),
  favourite: optional(flag),
  music: optional(z.object({ artist: optional(text), title: optional(text) })),
  weather: optional(
    z.object({
      id: optional(number),
      description: optional(text),
      icon: optional(text),
      place: optional(text),
      degreeC: optional(number),
    }),
  ),
  tags: optional(listOf(remoteTag)),
  files: optional(listOf(remoteFile)),
})

export const entryReceipt: z.ZodType<EntryReceipt> = z.object({
  id: z.string().min(1),
  version: number,
  updatedAt: text.catch(''),
  tags: optional(listOf(remoteTag)),
  existed: readable(flag),
})

/** A sync does not go past an entry without an id, which it therefore gets to see again. */
const UNREADABLE_ENTRY: RemoteEntry = { id: '', dateOfJournal: '', updatedAt: '', version: 0 }

const deletion: z.ZodType<RemoteDeletion> = z.object({
  id: text,
  type: z.enum(['entry', 'file', 'tag']),
  entryRef: optional(text),
  alias: text.nullish().catch(null),
})

/** The items of each change list. */
export const changedItems: { [List in keyof Changes]: z.ZodType<Changes[List][]> } = {
  entryChanges: listOf(remoteEntry.catch(UNREADABLE_ENTRY)),
  fileChanges: listOf(remoteFile),
  tagChanges: listOf(remoteTag),
  deletionChanges: listOf(deletion),
}
