import { randomUUID } from 'node:crypto'
import { rename } from 'node:fs/promises'
import { join } from 'node:path'
import type { ZipMember } from '@host/files/zipArchive'
import { MAX_MEDIA_FILE_SIZE } from '@host/media/limits'
import { writeAtomically } from '@host/disk/writeAtomically'
import type { ImportError } from '@shared/channels/import'

/** The media of the entry being read, and the ways to say that some of it is missing. */
export class EntryDraft {
  readonly fileNames: string[] = []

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

  /** The entry is sent, but without something that it had. */
  reportLoss(): void {
    this.report('error.errorMessageImportFailed')
  }

  async addMembers(members: readonly ZipMember[] = []): Promise<void> {
    for (const member of members) {
      if (this.admits(member.size)) await this.addBytes(member.bytes(), member.extension)
    }
  }

  async addBytes(bytes: AsyncIterable<Buffer>, extension: string): Promise<void> {
    await writeAtomically(this.nextPath(extension), bytes, { durable: false })
  }

  /** Takes over a file that the reader has already written. */
  async addFile(path: string, extension: string): Promise<void> {
    await rename(path, this.nextPath(extension))
  }

  private nextPath(extension: string): string {
    const name = randomUUID() + extension
    this.fileNames.push(name)
    return join(this.workFolder, name)
  }
}
