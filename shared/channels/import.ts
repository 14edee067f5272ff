export interface ImportEntryContent {
  text: string
  type: 'html' | 'markdown'
  entryDate: Date
  timezone: string | null
  address: string
  location: { lat: number; lng: number } | null
  activity: number
  sentiment: number
  music: { artist: string; title: string } | null
  weather: {
    degreeC: number | null
    description: string
    icon: string
    id: number
    place: string
  } | null
  tags: string[]
  favourite: boolean
}

export interface ImportedEntry {
  /** To be handed back through `renderer->main:acknowledgeImportEntry`. */
  ticket: number
  /** `rideva-files://importer/` addresses. */
  mediaFilePaths: string[]
  entryContent: ImportEntryContent
}

/** How the window's save of an entry ended. */
export type ImportOutcome = 'whole' | 'withoutSomeMedia' | 'failed'

/** A message key with the values of its placeholders. */
export interface ImportError {
  errorCode:
    | 'error.errorMessageOpenFilePickerWindowFailed'
    | 'error.errorMessageReadImportFileFailed'
    | 'error.errorMessageImportFailed'
    | 'error.errorMessageImportFilesMissing'
    | 'error.errorMessageImportPartsMissing'
    | 'error.errorMessageIndividualUploadSizeLimit'
    | 'error.errorMessageImportCancelled'
    | 'error.errorMessageCannotWrite'
  name?: string
  /** The entry's number in the file, from 1. */
  index?: number
}

export interface EncryptedArchivePrompt {
  passphrase: true
  encryptedPrivateKey: string
  encryptedFilePath: string
  linkedAccountIdDirPath: string
}

export type PickFileResult =
  | { status: true; importedFileDestinationPath: string; importedFileName: string }
  | {
      status: false
      errorCode:
        ImportError['errorCode'] | 'error.errorMessageReadImportFile' | 'error.errorMessageDefault'
    }

export interface ImportRequests {
  /** Here, and only here, the local journal is called "default". */
  'renderer->main:pickFile': { argument: { linkedAccountId: string }; result: PickFileResult }
  /** Answers once every entry that was sent has been acknowledged. */
  'renderer->main:importFile': {
    argument: { linkedAccountId: string; importedFileDestinationPath: string }
    result: ImportError[] | EncryptedArchivePrompt
  }
  /** Rejects when the passphrase does not open the key. */
  'renderer->main:importEncryptedRidevaV2': {
    argument: Omit<EncryptedArchivePrompt, 'passphrase'> & {
      linkedAccountId: string
      passphrase: string
    }
    result: ImportError[]
  }
  /**
   * Due for every entry when its save has ended: the host reads only a few entries ahead. One that
   * was not saved whole comes back among the import's errors, under its number in the file.
   */
  'renderer->main:acknowledgeImportEntry': {
    argument: { ticket: number; outcome: ImportOutcome }
    result: void
  }
  /**
   * Stops the reading. The import still waits for the entries already sent, and its errors then
   * end with "error.errorMessageImportCancelled".
   */
  'renderer->main:cancelImport': { argument: void; result: void }
}

export interface ImportMessages {
  'main->renderer:importEntry': ImportedEntry
}
