import { randomUUID } from 'node:crypto'
import { readFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { writeAtomically } from '@host/disk/writeAtomically'
import type { ZipMember } from '@host/files/zipArchive'
import { MAX_MEDIA_FILE_SIZE } from '@host/media/limits'
import { heicToJpeg } from '@host/media/pictures/heic'
import { nameAsShown, pictureFormat } from '@host/media/pictures/pictureFormat'
import type { ImportError } from '@shared/channels/import'

/** Many times what anybody attaches. Each is stored alone, and drawn when the entry is edited. */
const MAX_FILES = 1000

type Bytes = AsyncIterable<Buffer>

/** The media of the entry being read, and the ways to say that some of it is missing. */
export class EntryDraft {
  readonly fileNames: string[] = []
  private readonly losses = new Set<string>()

  constructor(
    private readonly workFolder: string,
    private readonly report: (errorCode: ImportError['errorCode']) => void,
  ) {}

  /** False, and reported, for a file that is too large to attach. */
  admits(size: number): boolean {
    if (size <= MAX_MEDIA_FILE_SIZE) return true
    this.report('error.errorMessageIndividualUploadSizeLimit')
    return false
  }

  /** The entry is sent, but without something that it had. Whoever hears of a failure imports again. */
  reportMissing(kind: 'Files' | 'Parts'): void {
    if (!this.losses.has(kind)) this.report(`error.errorMessageImport${kind}Missing`)
    this.losses.add(kind)
  }

  async addMembers(members: readonly ZipMember[] = []): Promise<void> {
    for (const member of members) {
      if (this.admits(member.size)) await this.addBytes(() => member.bytes(), member.extension)
    }
  }

  addBytes(read: () => Bytes | Promise<Bytes>, extension: string): Promise<void> {
    return this.attach(extension, async (target) =>
      writeAtomically(target, await read(), { durable: false }),
    )
  }

  /** Takes over a file that the reader has already written. */
  addFile(path: string, extension: string): Promise<void> {
    return this.attach(extension, (target) => rename(path, target))
  }

  /** A file that cannot be read or written costs only itself. */
  private async attach(extension: string, write: (target: string) => Promise<void>) {
    if (this.fileNames.length === MAX_FILES) return this.reportMissing('Files')
    const name = randomUUID() + extension
    try {
      await write(join(this.workFolder, name))
      this.fileNames.push(await this.asShown(name))
    } catch (error) {
      console.error('Unable to import a media file: ', error)
      this.reportMissing('Files')
    }
  }

  private async asShown(name: string): Promise<string> {
    const format = await pictureFormat(join(this.workFolder, name))
    if (format === 'heic') return this.convert(name)
    const shown = nameAsShown(name, format)
    if (shown !== name) await rename(join(this.workFolder, name), join(this.workFolder, shown))
    return shown
  }

  private async convert(heicName: string): Promise<string> {
    const photo = await heicToJpeg(await readFile(join(this.workFolder, heicName)))
    if (!photo) return heicName
    const name = `${randomUUID()}.jpg`
    await writeAtomically(join(this.workFolder, name), photo, { durable: false })
    await rm(join(this.workFolder, heicName))
    return name
  }
}
