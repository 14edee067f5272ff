/*
 * Takes a file that the user picks into a work folder of the account, and then sends its entries
 * to the window one by one to be saved. Picking must come first, since an import accepts only a
 * file that lies directly in that folder. The current run is shared by the channels: the reader
 * feeds it, the window acknowledges its entries by ticket, and it can be cancelled or abandoned
 * from outside. A new pick or import waits for a cancelled run and is refused during any other.
 */
import { constants, copyFile, mkdir, rm } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { HostContext } from '@host/app/context'
import { hasRoomFor } from '@host/disk/unwritable'
import { chooseFiles } from '@host/files/dialogs'
import { sizeOfPicked } from '@host/files/picking'
import { importEncryptedPrivateKey } from '@host/media/endToEnd'
import { removeTree, treePath } from '@host/media/folders'
import type { EncryptedArchivePrompt, ImportError, PickFileResult } from '@shared/channels/import'
import { accountFolder } from '@shared/fileAddresses'
import { z } from 'zod'
import { ImportRun, SPARE_ROOM } from './importRun'

const NO_WINDOW = { errorCode: 'error.errorMessageOpenFilePickerWindowFailed' } as const
const CANCELLED = { errorCode: 'error.errorMessageImportCancelled' } as const
const DISK_FULL = { errorCode: 'error.errorMessageCannotWrite' } as const
const UNREADABLE = { errorCode: 'error.errorMessageReadImportFile' } as const
/**
 * A list, because an import answers with its errors, and a refusal has to look the same to the
 * window.
 */
const REFUSED: ImportError[] = [
  { errorCode: 'error.errorMessageReadImportFileFailed', name: 'ZIP' },
]

const PICK_TEXTS = {
  title: 'Choose File',
  selectBtnLabel: 'Import',
  filterNameExt: 'Custom Files',
  exts: ['zip', 'enex', 'csv'],
}

const journal = z.object({ linkedAccountId: z.string() })
const plainRequest = journal.extend({ importedFileDestinationPath: z.string() })
const encryptedRequest = journal.extend({
  passphrase: z.string(),
  encryptedFilePath: z.string(),
  encryptedPrivateKey: z.string(),
})

const noop = () => {}

/** The parsers are loaded at the first import, and not at every start. */
const loadReaders = () => import('./readImportFile')

/** Runs one import at a time. */
class Importer {
  /**
   * Set from the start of the reading until the outcome is settled. Acknowledgements that come
   * later find null and are ignored.
   */
  run: ImportRun | null = null
  /**
   * Settles with the latest import and never rejects, so whoever waits for it does not receive an
   * error that belongs to that import.
   */
  private ended = Promise.resolve()

  constructor(private readonly context: HostContext) {}

  /**
   * Nothing is touched before a file has been chosen, so closing the dialog leaves the folder as
   * it was.
   */
  async pickFile(linkedAccountId: string): Promise<PickFileResult> {
    if (!this.context.mainWindow()) return { status: false, ...NO_WINDOW }
    const workFolder = this.workFolder(linkedAccountId)
    const [source] = await chooseFiles(this.context, PICK_TEXTS)
    if (!source) return { status: false, ...CANCELLED }

    // The folder holds the media of the entries that are still to be saved.
    await this.untilIdle()
    // Removes what earlier picks and imports left. The folder has to be made again before the
    // copy, as copying does not create it.
    await removeTree(workFolder)
    await mkdir(workFolder, { recursive: true })
    // The file is copied, and its photos are stored. Half an import would have to be sorted out by hand.
    const size = await sizeOfPicked(source).catch(console.error)
    // A failed measurement was logged and gives undefined as well. The comparison is exact because
    // a size of 0 is no failure.
    if (size === undefined) return { status: false, ...UNREADABLE }
    // A file of 100 MB needs 200 MB and the spare room.
    if (!(await hasRoomFor(2 * size + SPARE_ROOM, workFolder)))
      return { status: false, ...DISK_FULL }
    // Only the last part of the path is kept, so the copy lies directly in the folder, as `import`
    // demands.
    const copy = join(workFolder, basename(source))
    // Where the file system can, the copy shares the blocks of the source until one of them
    // changes; elsewhere it is an ordinary copy.
    await copyFile(source, copy, constants.COPYFILE_FICLONE)
    return { status: true, importedFileDestinationPath: copy, importedFileName: basename(copy) }
  }

  /** Answers what `read` gives, if anything, and otherwise the errors once all is saved. */
  async import<Prompt = never>(
    linkedAccountId: string,
    file: string,
    read: (run: ImportRun) => Promise<Prompt | void>,
  ): Promise<Prompt | ImportError[]> {
    // Without a window nobody would save the entries or acknowledge them.
    if (!this.context.mainWindow()) return [NO_WINDOW]
    const workFolder = this.workFolder(linkedAccountId)
    // The path comes back from the page. Both sides are resolved first, so ".." cannot lead out of
    // the folder, and a file in a subfolder is refused too.
    if (dirname(resolve(file)) !== resolve(workFolder)) throw new Error('The file was not picked')
    await this.untilIdle()

    const run = new ImportRun({
      linkedAccountId,
      workFolder,
      send: (entry) => this.context.post('main->renderer:importEntry', entry),
    })
    // Before the reading starts, because acknowledgements reach the run only through this field.
    this.run = run
    const outcome = read(run)
      .then(async (prompt) => {
        // A prompt means that the archive needs a passphrase first. The file is kept, since the
        // next request reads it again.
        if (prompt) return prompt
        // Reading is over by now, but entries can still be unsaved. The file goes only after the
        // last of them is settled.
        const errors = await run.finish()
        // It is plain and can hold a whole journal, and the application stays open for weeks.
        await rm(file, { force: true }).catch(console.error)
        return errors
      })
      .finally(() => (this.run = null))
    // Taken from the outcome after `run` has been cleared. Whoever waited for it therefore finds
    // no run, and is not refused by the check in `untilIdle`.
    this.ended = outcome.then(noop, noop)
    return outcome
  }

  private workFolder(linkedAccountId: string): string {
    const { userDataFolder } = this.context
    return treePath(userDataFolder, 'cachedFiles', 'importer', accountFolder(linkedAccountId))
  }

  /** A cancelled import ends as soon as the entries that it has sent are saved. */
  private async untilIdle(): Promise<void> {
    // A run that was not cancelled is not waited for, as it may take long: the caller gets the
    // error at once.
    if (this.run?.isCancelled) await this.ended
    if (this.run) throw new Error('Another import is under way')
  }
}

export function startImport(context: HostContext): void {
  const { channels } = context
  const importer = new Importer(context)
  // The new page does not know the entries sent to the old one and will never acknowledge them, so
  // the run must not wait for them.
  context.onPageLoad(() => importer.run?.abandon())

  channels.handle(
    'renderer->main:pickFile',
    { argument: journal, failure: { status: false, errorCode: 'error.errorMessageDefault' } },
    ({ linkedAccountId }) => importer.pickFile(linkedAccountId),
  )

  channels.handle(
    'renderer->main:importFile',
    { argument: plainRequest, failure: REFUSED },
    ({ linkedAccountId, importedFileDestinationPath: file }) =>
      importer.import<EncryptedArchivePrompt>(linkedAccountId, file, async (run) =>
        (await loadReaders()).readImportFile(file, run),
      ),
  )

  channels.handle(
    'renderer->main:importEncryptedRidevaV2',
    { argument: encryptedRequest },
    ({ linkedAccountId, encryptedFilePath: file, encryptedPrivateKey, passphrase }) => {
      // The key is opened before the import begins, so a wrong passphrase is an error of its own
      // and leaves the file in place for another try. What fails afterwards is answered as an
      // unreadable archive.
      const privateKey = importEncryptedPrivateKey(encryptedPrivateKey, passphrase)
      if (!privateKey) throw new Error('The passphrase does not open the key')
      const read = async (run: ImportRun) =>
        (await loadReaders()).readEncryptedArchive(file, run, privateKey)
      return importer.import<never>(linkedAccountId, file, read).catch((error: unknown) => {
        console.error('Import of an encrypted archive failed: ', error)
        return REFUSED
      })
    },
  )

  channels.handle(
    'renderer->main:acknowledgeImportEntry',
    {
      argument: z.object({
        ticket: z.number(),
        outcome: z.enum(['whole', 'withoutSomeMedia', 'failed']),
      }),
      failure: undefined,
    },
    ({ ticket, outcome }) => importer.run?.acknowledge(ticket, outcome),
  )

  // This only asks the run to stop. The import's own call still answers, once the entries already
  // sent are acknowledged.
  channels.handle('renderer->main:cancelImport', { argument: z.unknown() }, () =>
    importer.run?.cancel(),
  )
}
