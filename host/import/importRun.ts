import { hasRoomFor } from '@host/disk/unwritable'
import type {
  ImportedEntry,
  ImportEntryContent,
  ImportError,
  ImportOutcome,
} from '@shared/channels/import'
import { importerFileAddress } from '@shared/fileAddresses'
import { EntryDraft } from './entryDraft'

/** Enough to keep the window busy, and few enough that neither side's memory grows. */
const MAX_UNSAVED_ENTRIES = 64

/** Left for the journal's database, which a full disk can ruin. */
export const SPARE_ROOM = 64 * 1024 * 1024

/** Many times what anybody writes. A few hundred bytes of a ZIP can unpack to far more. */
const MAX_TEXT_LENGTH = 16 * 1024 * 1024

/** Many times what anybody gives an entry. Each one costs when the entry is shown, saved or deleted. */
const MAX_TAGS = 1000

function cutToBounds(content: ImportEntryContent, draft: EntryDraft): ImportEntryContent {
  const { text, tags } = content
  if (text.length <= MAX_TEXT_LENGTH && tags.length <= MAX_TAGS) return content
  draft.reportMissing('Parts')
  return { ...content, text: text.slice(0, MAX_TEXT_LENGTH), tags: tags.slice(0, MAX_TAGS) }
}

let lastTicket = 0

interface Destination {
  linkedAccountId: string
  workFolder: string
  send(entry: ImportedEntry): void
}

interface UnsavedEntry {
  position: Pick<ImportError, 'name' | 'index'>
  /** What it arrives without, which is told only once the rest is saved. */
  losses: ImportError[]
}

/** One import under way: sends entries no faster than they are saved, and collects the errors. */
export class ImportRun {
  readonly workFolder: string
  private readonly errors: ImportError[] = []
  private readonly unsaved = new Map<number, UnsavedEntry>()
  private readonly cancellation = new AbortController()
  private wake = () => {}

  constructor(private readonly destination: Destination) {
    this.workFolder = destination.workFolder
  }

  /** Reads and sends one entry. A failure of `read` costs only that entry. */
  async importEntry(
    name: string,
    index: number,
    read: (draft: EntryDraft) => ImportEntryContent | Promise<ImportEntryContent>,
  ): Promise<void> {
    await this.untilUnsavedAtMost(MAX_UNSAVED_ENTRIES - 1)
    this.cancellation.signal.throwIfAborted()

    const losses: ImportError[] = []
    const draft = new EntryDraft(this.workFolder, (errorCode) =>
      losses.push({ errorCode, name, index }),
    )
    let entryContent: ImportEntryContent
    try {
      entryContent = cutToBounds(await read(draft), draft)
    } catch (error) {
      console.error(`Import of ${name} entry ${index} failed: `, error)
      this.report({ errorCode: 'error.errorMessageImportFailed', name, index })
      return
    }

    this.cancellation.signal.throwIfAborted()
    const { linkedAccountId, send } = this.destination
    const ticket = ++lastTicket
    const mediaFilePaths = draft.fileNames.map((file) => importerFileAddress(linkedAccountId, file))
    this.unsaved.set(ticket, { position: { name, index }, losses })
    send({ ticket, mediaFilePaths, entryContent })
  }

  /** Runs a reader of the whole file; what it sent before a failure stays imported. */
  async readFile<T>(name: string, read: () => Promise<T>): Promise<T | undefined> {
    try {
      return await read()
    } catch (error) {
      if (error !== this.cancellation.signal.reason) this.reportUnreadable(name, error)
      else this.errors.push({ errorCode: 'error.errorMessageImportCancelled' })
      return undefined
    }
  }

  /** Whether the disk can take so much. If not, the user is told. */
  async findsRoomFor(bytes: number): Promise<boolean> {
    const found = await hasRoomFor(bytes + SPARE_ROOM, this.workFolder)
    if (!found) this.report({ errorCode: 'error.errorMessageCannotWrite' })
    return found
  }

  reportUnreadable(name: string, cause: unknown): void {
    console.error(`Reading of ${name} file failed: `, cause)
    if (this.errors.some((error) => error.name === name && error.index === undefined)) return
    this.report({ errorCode: 'error.errorMessageReadImportFileFailed', name })
  }

  acknowledge(ticket: number, outcome: ImportOutcome): void {
    const entry = this.unsaved.get(ticket)
    if (!entry) return
    this.unsaved.delete(ticket)
    const { position, losses } = entry
    if (outcome === 'failed') {
      this.report({ errorCode: 'error.errorMessageImportFailed', ...position })
    } else {
      this.errors.push(...losses)
    }
    if (outcome === 'withoutSomeMedia') {
      this.report({ errorCode: 'error.errorMessageImportFilesMissing', ...position })
    }
    this.wake()
  }

  get isCancelled(): boolean {
    return this.cancellation.signal.aborted
  }

  cancel(): void {
    this.cancellation.abort()
  }

  /** For when the page is gone, and no acknowledgement can come any more. */
  abandon(): void {
    this.cancel()
    for (const ticket of this.unsaved.keys()) this.acknowledge(ticket, 'failed')
  }

  /** Waits for the last save, and gives the errors in the order of the file. */
  async finish(): Promise<ImportError[]> {
    await this.untilUnsavedAtMost(0)
    const position = (error: ImportError) => error.index ?? Number.MAX_SAFE_INTEGER
    return this.errors.toSorted((a, b) => position(a) - position(b))
  }

  private report(error: ImportError): void {
    this.errors.push(error)
  }

  private async untilUnsavedAtMost(count: number): Promise<void> {
    while (this.unsaved.size > count) await new Promise<void>((wake) => (this.wake = wake))
  }
}
