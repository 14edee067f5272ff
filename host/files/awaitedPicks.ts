import { basename, join } from 'node:path'
import type { HostContext } from '@host/app/context'
import { SealedFile } from '@host/app/storage/sealedFile'
import type { AwaitedPick, PickedFilesResult } from '@shared/channels/files'

interface PickUnderWay {
  sources: string[]
  /** Missing when an earlier run of the host began it. */
  result?: Promise<PickedFilesResult>
  /** The copies, once they are there; none after a failure. */
  filePaths?: string[]
}

/** A file's source, and its copy once that is there. Earlier releases kept the source alone. */
type StoredPick = string | [source: string, copy?: string | null]

const FAILED: PickedFilesResult = {
  status: false,
  errorCode: 'cannot_write',
  metadata: null,
  filePaths: [],
}

const pickOf = (address: string): PickedFilesResult => ({
  status: true,
  errorCode: null,
  metadata: null,
  filePaths: [address],
})

/** What was picked for the open entry, until its draft has that. The sources are known also after a crash. */
export class AwaitedPicks {
  private readonly file: SealedFile
  private readonly picks: Promise<PickUnderWay[]>

  constructor(
    { userDataFolder, secrets, onReset }: HostContext,
    private readonly copy: (sources: string[], filesCount: number) => Promise<PickedFilesResult>,
  ) {
    onReset(() => this.forgetAll())
    const name = join('draftFiles', 'awaited.bin')
    this.file = new SealedFile(userDataFolder, name, secrets.encryptionKey)
    this.picks = this.read()
  }

  async take(sources: string[], filesCount: number): Promise<PickedFilesResult> {
    const pick: PickUnderWay = { sources }
    const picks = await this.picks
    picks.push(pick)
    await this.write(picks)
    return this.resultOf(pick, filesCount)
  }

  /** For bytes that no file has, so that there is none to copy again. `storing` gives "" after a failure. */
  async takeBytes(name: string, storing: Promise<string>): Promise<string> {
    const pick: PickUnderWay = { sources: [] }
    pick.result = storing.then((address) => {
      pick.filePaths = address ? [address] : []
      if (!address) return FAILED
      pick.sources = [name]
      return pickOf(address)
    })
    const picks = await this.picks
    picks.push(pick)
    const address = await storing
    await this.write(picks)
    return address
  }

  /** For an editor that opens again. */
  async takeUp(filesCount: number): Promise<AwaitedPick[]> {
    const found: AwaitedPick[] = []
    for (const pick of [...(await this.picks)]) {
      const result = await this.resultOf(pick, filesCount)
      filesCount += result.filePaths.length
      found.push({ ...result, names: pick.sources.map((source) => basename(source)) })
    }
    return found
  }

  /** Without files, those that have failed. */
  forget(filePaths: string[]): Promise<void> {
    return this.remove((pick) => pick.filePaths?.join() === filePaths.join())
  }

  forgetAll(): Promise<void> {
    return this.remove(() => true)
  }

  private resultOf(pick: PickUnderWay, filesCount: number): Promise<PickedFilesResult> {
    pick.result ??= this.copy(pick.sources, filesCount).then(async (result) => {
      pick.filePaths = result.filePaths
      // Before the draft can have them: copied again after a crash, they would be in the entry twice.
      await this.write(await this.picks)
      return result
    })
    return pick.result
  }

  private async remove(isOver: (pick: PickUnderWay) => boolean): Promise<void> {
    const picks = await this.picks
    picks.splice(0, picks.length, ...picks.filter((pick) => !isOver(pick)))
    await this.write(picks)
  }

  /** Each file by itself: another may have gone since. */
  private async read(): Promise<PickUnderWay[]> {
    const text = await this.file.read().catch(console.error)
    const files = text ? (JSON.parse(text) as StoredPick[]) : []
    return files.map((file) => {
      const [source, copy] = typeof file === 'string' ? [file] : file
      if (!copy) return { sources: [source] }
      return { sources: [source], filePaths: [copy], result: Promise.resolve(pickOf(copy)) }
    })
  }

  /** Where the list cannot be written, the files may still be copied. */
  private async write(picks: PickUnderWay[]): Promise<void> {
    const stored = ({ sources, filePaths }: PickUnderWay) =>
      sources.map((source, index): StoredPick => [source, filePaths?.[index]])
    const text = () => (picks.length > 0 ? JSON.stringify(picks.flatMap(stored)) : null)
    await this.file.write(text).catch(console.error)
  }
}
