import type { MediaEncryption } from './media'

export interface OpenDialogTexts {
  /** Extensions without the dot. */
  exts: string[]
  title: string
  selectBtnLabel: string
  filterNameExt: string
}

export interface SaveDialogTexts {
  /** The extension without the dot. */
  ext: string
  title: string
  saveBtnLabel: string
  filterNameExt: string
}

/** When and where the first picked photo was taken, as far as it could be read. */
export interface PickedMetadata {
  date?: Date
  timezone?: string
  location?: { lat: number; lng: number }
}

export interface PickedFilesResult {
  status: boolean
  /** Null also after a cancelled dialog. */
  errorCode: 'exceed_files_count' | 'exceed_file_size' | 'cannot_write' | 'cannot_read' | null
  metadata: PickedMetadata | null
  /** One `rideva-files://editor/` address per file. */
  filePaths: string[]
}

export interface AwaitedPick extends PickedFilesResult {
  /** What the files were called where they were picked. */
  names: string[]
}

export interface SaveFileRequest extends SaveDialogTexts {
  url: string
  name: string
  filterNameAll: string
  encryption?: MediaEncryption | null
  accessToken?: string | null
}

export interface ExportBase64Request extends SaveDialogTexts {
  /** The document, or its last part. */
  base64: string
  /** How many parts came before. */
  position?: number
  name: string
}

export interface ZipExportV2Request extends SaveDialogTexts {
  externalEntryId: string
  json: string
  resolvedRemoteFiles: {
    name: string
    url: string
    encryption?: { encryptedSharedKey: string; iv: string } | null
  }[]
  incomingFiles: { linkedAccountId: string; fileName: string; ext?: string }[]
  encryptionInfo: { encryption: { encryptedPrivateKey: string }; passphrase: string } | null
}

export interface ZipExportItem {
  jId: string
  googleFId: string
  json: string
  /** The JSON text of a list of `{ googleFId, name }`. */
  mediaFilesJson: string
}

export interface ZipExportV1Request extends SaveDialogTexts {
  /** That of the entries which have been sent before these. */
  exportId?: string
  accessToken: string | null
  linkedAccountId: string
  data: ZipExportItem[]
  /** Prefer what Drive has of uploaded media to the local, possibly reduced, copies. */
  original: boolean
}

/** Whether everything was written; null when the user cancelled the save dialog. */
export type SaveOutcome = boolean | null

/** The file's name, and the members that could not be had. */
export interface WrittenArchive {
  name: string
  missing: string[]
}

/** False when nothing was written; null when the user cancelled the save dialog. */
export type ArchiveOutcome = WrittenArchive | false | null

export interface FileRequests {
  /** `filesCount` is the number of media files the entry already has. */
  'renderer->main:pickFiles': {
    argument: OpenDialogTexts & { filesCount: number }
    result: PickedFilesResult | false
  }
  'renderer->main:pickedFiles': {
    argument: { filePaths: string[]; filesCount: number }
    result: PickedFilesResult
  }
  'renderer->main:removePickedFile': { argument: { filePath: string }; result: boolean }
  'renderer->main:clearPickedFiles': { argument: void; result: void }
  /** What the open entry's draft is not known to have. It is copied again if the host went down meanwhile. */
  'renderer->main:takeUpPicks': { argument: { filesCount: number }; result: AwaitedPick[] }
  /** For a result that the draft has now. */
  'renderer->main:forgetPick': { argument: { filePaths: string[] }; result: void }

  /** A document may be longer than a text can be. */
  'renderer->main:addBase64Part': {
    argument: { base64: string; position: number }
    result: void
  }
  'renderer->main:exportBase64': { argument: ExportBase64Request; result: SaveOutcome }
  'renderer->main:saveFile': { argument: SaveFileRequest; result: SaveOutcome }
  'renderer->main:exportToZipFromV2': { argument: ZipExportV2Request; result: ArchiveOutcome }
  /** Entries of an archive that is yet to be asked for. */
  'renderer->main:addZipEntries': {
    argument: { exportId: string; data: ZipExportItem[] }
    result: void
  }
  'renderer->main:exportToGoogleDriveZip': {
    argument: ZipExportV1Request
    result: ArchiveOutcome
  }

  /**
   * One line per day of the program. The installed program stays after a failure, "", and when it was
   * chosen later than this one, null.
   */
  'renderer->main:downloadCoachProgram': {
    argument: { coachUrl: string; coachAuthorImageUrl?: string | null }
    result: string[] | '' | null
  }
  'renderer->main:deleteCoachProgram': { argument: string; result: void }
  /**
   * The recording's `rideva-files://editor/` address; "" after a failure. A file with a name was picked, and
   * is ready for the next editor until `forgetPick`.
   */
  'renderer->main:saveRecordedFile': {
    argument: { arrayBuffer: ArrayBuffer; type: string; name?: string }
    result: string
  }
  /** One of the parts in which a take is kept until it is used or refused. The first replaces what there was. */
  'renderer->main:keepRecordedPart': {
    argument: { arrayBuffer: ArrayBuffer; kind: 'image' | 'audio' | 'video'; position: number }
    result: void
  }
  'renderer->main:dropRecordedParts': { argument: void; result: void }
  /** The address of the photo or recording that the parts make; "" when there are none. */
  'renderer->main:saveRecordedParts': { argument: void; result: string }
  'renderer->main:pickWallpaper': { argument: OpenDialogTexts; result: boolean }
  'renderer->main:deleteWallpaper': { argument: void; result: boolean }
}
