/*
 * Runs the real import code on a test host, with a list in place of the window. What the import
 * posts is collected in `received`, and is acknowledged at once or when the test says so. A test
 * usually picks a temporary file, imports the copy, and then looks at the errors and at `entries`,
 * which reads the stored media back from the work folder.
 */
import { readFileSync } from 'node:fs'
import { extname } from 'node:path'
import { startFilesHost } from '@host/files/testing/filesHost'
import { lastSegment } from '@host/media/folders'
import { temporaryFile } from '@host/media/testing/mediaHost'
import type {
  ImportedEntry,
  ImportError,
  ImportOutcome,
  PickFileResult,
} from '@shared/channels/import'
import { startImport } from '../startImport'

/**
 * The index counts the entries from 1.
 */
export const failed = (name: string, index: number): ImportError => ({
  errorCode: 'error.errorMessageImportFailed',
  name,
  index,
})

/**
 * The kind becomes part of the code: "Files" gives error.errorMessageImportFilesMissing.
 */
export const lacking = (kind: 'Files' | 'Parts', name: string, index: number): ImportError => ({
  errorCode: `error.errorMessageImport${kind}Missing`,
  name,
  index,
})

export const tooLarge = (name: string, index: number): ImportError => ({
  errorCode: 'error.errorMessageIndividualUploadSizeLimit',
  name,
  index,
})

export const unreadable = (name: string): ImportError => ({
  errorCode: 'error.errorMessageReadImportFileFailed',
  name,
})

/** Imports into the local journal, for a window that saves at once unless `saving` is "manual". */
export async function startImportHost(saving: 'automatic' | 'manual' = 'automatic') {
  const host = await startFilesHost()
  const received: ImportedEntry[] = []
  const acknowledge = ({ ticket }: ImportedEntry, outcome: ImportOutcome = 'whole') =>
    host.invoke('acknowledgeImportEntry', { ticket, outcome })

  startImport({
    ...host.context,
    // Takes the place of the host's own `post`, so it has to be in the context before the import
    // starts.
    post(_channel, payload) {
      received.push(payload as ImportedEntry)
      // Not awaited, because the import sends without waiting and learns of the saving only
      // through the channel.
      if (saving === 'automatic') void acknowledge(payload as ImportedEntry)
    },
  })

  // Throws if the file is not in the work folder, so `entries` also proves that each address leads
  // to a stored file.
  const mediaBytes = (address: string) =>
    readFileSync(host.at('cachedFiles/importer/default', lastSegment(address)))

  async function pick(path: string) {
    host.choose(path)
    return (await host.invoke('pickFile', { linkedAccountId: 'default' })) as PickFileResult
  }

  return {
    ...host,
    received,
    acknowledge,
    pick,
    mediaBytes,
    async importFile(name: string, content: string | Uint8Array) {
      const picked = await pick(temporaryFile(name, content))
      // After a failed pick there is no path to pass on, and the channel answers with its failure
      // for malformed arguments.
      return host.invoke('importFile', { ...picked, linkedAccountId: '' })
    },
    /** What arrived; each media file is given as its extension and its text. */
    entries: () =>
      received.map(({ entryContent, mediaFilePaths }) => ({
        ...entryContent,
        media: mediaFilePaths.map((address) => `${extname(address)} ${mediaBytes(address)}`),
      })),
  }
}

export async function imported(name: string, content: string | Uint8Array) {
  // Each call has a host of its own, so two imports in one test do not share entries.
  const host = await startImportHost()
  const errors = await host.importFile(name, content)
  return { errors, entries: host.entries() }
}
