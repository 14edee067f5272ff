import type { CompressedState, SyncState } from './enums'

/** "" when the entry's source named no type. */
export type EntryType = 'html' | 'markdown' | ''

export type JournalSource = 'drive' | 'sync' | 'self'

export interface LatLng {
  lat: number
  lng: number
}

/** A journal linked on the account service. The local journal has no such row. */
export interface LinkedAccount {
  id: string
  displayName: string
  emailLower: string
  /** The id that every record of the journal carries. */
  linkedAccountId: string
  src: JournalSource | ''
  /** SPKI PEM; "" when the drive is not encrypted. */
  publicKey: string
  /** Encrypted PKCS#8 PEM; "" when the drive is not encrypted. */
  encryptedPrivateKey: string
  /** In the form the host protected it, never in the clear. */
  passphrase?: string | null
  pauseSync?: boolean
  pageToken?: string
  pageToken2?: string
  pageToken3?: string
  pageToken4?: string
  firstTimeSynced?: boolean
  /** The journal whose entries are being moved into this one. */
  movingFrom?: string
  /** Set while the server may lack more of what is here, since it was restored from a backup. */
  wasSetBack?: boolean
  /** "" for success. */
  lastSyncStatus?: string
  lastSyncDate?: Date
}

/** An entry's date as a calendar in the entry's own time zone shows it. */
export interface DateTokens {
  yearToken: number
  monthToken: number
  dayToken: number
  hourToken: number
  minuteToken: number
}

export interface Movable {
  /** The `jId` or `mId` that this had in the journal from which it was moved. */
  movedFrom?: string
}

export interface Uploadable {
  /** Set from a first upload's start until its id is known: the server may have it meanwhile. */
  offered?: true
}

/** An entry at one moment, without its media and ids. */
export interface EntryContent {
  /** By the names of the row's fields. */
  fields: Record<string, unknown>
  tags: string[]
  /** As in `EntryV1`. */
  photos?: string[]
  dateModified: number | string
  /** Set while nobody knows whether the upload of this content has arrived. */
  uploadId?: string
  /** Set for what was here and was not sent. */
  isDraft?: true
}

export interface EntryBase extends DateTokens, Uploadable, Movable {
  linkedAccountId: string
  /** -1 until Drive or the server numbers the entry. */
  version: number
  previewText: string
  type: EntryType
  timezone: string
  address: string
  sentiment: number
  /** -1 when there is no weather. */
  weatherId: number
  favourite: boolean
  synced: SyncState
  /**
   * What this device knows the server to have of an entry that differs from it, and then each state
   * since, whether it was sent or not. Absent when the two are in step; earlier releases also left it
   * out before the first upload.
   */
  seen?: EntryContent[]
  tagWordIds: number[]
}

/** Dates are epoch milliseconds; an absent coordinate or temperature is `ABSENT_V1`. */
export interface EntryV1 extends EntryBase {
  jId: string
  /** "" until uploaded. */
  googleFId: string
  text: string
  dateOfJournal: number
  dateModified: number
  lat: number
  lon: number
  /** An `ActivityCode`, despite the name. */
  mood: number
  musicArtist: string
  musicTitle: string
  weatherDegreeC: number
  weatherDesc: string
  weatherIcon: string
  weatherPlace: string
  label: string
  folder: string
  /**
   * The names of a Google Drive entry's media, also of those that have not arrived here. Earlier
   * releases left it out.
   */
  photos?: string[]
}

/** Dates are ISO-8601 texts; absent values are null. */
export interface EntryV2 extends EntryBase {
  id: number
  /** Absent or "" until the server has the entry. */
  externalId?: string
  alias: string | null
  /** The last of the uploads that had led to the server's entry of this `version`. */
  lastUploadId?: string
  /** What earlier releases kept in place of `seen`: the save that the server has confirmed. */
  sent?: { dateModified: string }
  /** Null while the entry is partially synced. */
  text: string | null
  dateOfJournal: string
  dateModified: string
  lat: number | null
  lng: number | null
  activity: number
  musicArtist: string | null
  musicTitle: string | null
  weatherDegreeC: number | null
  weatherDescription: string | null
  weatherIcon: string | null
  weatherPlace: string | null
}

export interface TagWordV1 {
  id: number
  linkedAccountId: string
  titleLower: string
}

export interface TagWordV2 {
  id: number
  linkedAccountId: string
  title: string
  /** Absent or "" until the server has named the tag. */
  externalId?: string
}

export interface MediaFileV1 extends Uploadable, Movable {
  /** The entry's `jId`, a hyphen and 16 random characters. */
  mId: string
  linkedAccountId: string
  jId: string
  googleFId: string
  name: string
  /** With its dot. */
  ext: string
  mimeType: string
  uploadDate: Date
  version: number
  compressed: CompressedState
  synced: SyncState
}

export interface MediaFileV2 extends Uploadable, Movable {
  id: number
  /** "" until uploaded or matched. */
  externalId: string
  linkedAccountId: string
  /** The local `id` of the file's entry. */
  jId: number
  fileMetadataDate: string
  createdAt: string
  fileName: string
  mimeType: string
  /** With its dot. */
  ext: string
  position: number
  alias: string | null
  uploaded: 0 | 1
}

/** What a deletion is based on. Rows of earlier releases lack it. */
export interface DeletionBase {
  version?: number
  /** Digests of the contents that the deleting device knew. */
  seen?: string[]
}

/** A Drive file that the next sync deletes; `jId` is "" for a media file. */
export interface TrashV1 extends DeletionBase {
  id: number
  jId: string
  linkedAccountId: string
  /** "" for a file that was only offered, which goes by its `name`. */
  googleFId: string
  name?: string
}

/** A deletion that the next sync sends; for a file, `jId` names the file's entry. */
export interface TrashV2 extends DeletionBase {
  id: number
  jId: number
  linkedAccountId: string
  /** "" for what was only offered, until a pull finds it by its `alias`. */
  externalId: string
  alias?: string | null
  type: 'entry' | 'file'
}

/** A Drive file that a journal's first sync has listed but not fetched yet. */
export interface FileToDownloadV1 {
  id: number
  linkedAccountId: string
  googleFId: string
  name: string
  mimeType: string
  hasThumbnail: boolean
  version: number
}

export interface EntryWeather {
  id?: number | null
  description?: string | null
  icon?: string | null
  place?: string | null
  degreeC?: number | null
}

/** What the editor and the importers hand to the save functions. */
export interface EntryInput {
  text?: string | null
  type?: EntryType
  entryDate: Date
  timezone?: string | null
  address?: string | null
  location?: { lat?: number | null; lng?: number | null } | null
  activity?: number | null
  sentiment?: number | null
  music?: { artist?: string | null; title?: string | null } | null
  weather?: EntryWeather | null
  tags: readonly string[]
  /** Not saved with the rest: the importer stars the entry afterwards. */
  favourite?: boolean
}
