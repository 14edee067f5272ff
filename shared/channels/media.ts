/** What opens one media file of an end-to-end encrypted drive. */
export interface MediaEncryption {
  /** The drive's RSA key: PEM of an encrypted PKCS#8 structure. */
  encryptedPrivateKey: string
  passphrase: string
  /** Base64 of the file's AES-128 key, wrapped with RSA-OAEP (SHA-256). */
  encryptedSharedKey: string
  /** Base64 of the file's IV. */
  iv: string
}

/** Crosses the bridge as JSON text. Each channel reads only the fields it names. */
export interface PersistRequest {
  baseFolder: 'userData'
  /** `[table, account]` or `[table, account, size]`; the empty list is the whole tree. */
  prefixes?: string[]
  name?: string
  url?: string
  headers?: Record<string, string>
  /** The fields that are sent along with a file. */
  form?: Record<string, string>
  /** How many bytes the download has. Networks and services answer with pages of their own, too. */
  size?: number
  /** For a download of unknown size. */
  isPicture?: boolean
  /** Past so many bytes, a download fails: one that never ends would fill the disk. */
  maxSize?: number
  encryption?: MediaEncryption | null
  nameStart?: string
  /** A path or address whose last segment names a file of a work folder. */
  newPath?: string
  /** These two begin with the tree, such as `incomingFiles`. */
  prefixesFrom?: string[]
  prefixesTo?: string[]
  nameFrom?: string
  nameTo?: string
}

interface Persist<Result = boolean> {
  /** The JSON text of a `PersistRequest`. */
  argument: string
  result: Result
}

export interface UploadReply {
  status: number
  text: string
}

export interface MediaRequests {
  'renderer->main:persistResource': Persist
  'renderer->main:persistThumbnailResource': Persist
  /** Nothing without a match; null when the look-up fails; false for a foreign `baseFolder`. */
  'renderer->main:findPersistThumbnailResource': Persist<string | undefined | null | false>
  'renderer->main:deletePersistResource': Persist
  'renderer->main:deletePersistResources': Persist
  'renderer->main:deletePersistCachedResources': Persist
  'renderer->main:deletePersistedThumbnailFile': Persist
  'renderer->main:moveFromEditorToIncomingPersistedFile': Persist
  'renderer->main:deletePersistedIncomingFile': Persist
  'renderer->main:moveFromImporterToIncomingPersistedFile': Persist
  'renderer->main:movePersistedIncomingFileAfterUploaded': Persist
  /** Posts a form that ends with the file. Null when no reply came. */
  'renderer->main:uploadPersistedIncomingFile': Persist<UploadReply | null>
  'renderer->main:movePersistedFile': Persist
  'renderer->main:copyPersistedFile': Persist
}
