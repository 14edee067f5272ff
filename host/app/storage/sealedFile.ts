import { readFile, rm } from 'node:fs/promises'
import { writeAtomically } from '../../disk/writeAtomically'
import { seal, unseal } from './seal'

/** A private text. One write at a time; all changes made meanwhile share the next. */
export class SealedFile {
  private lastWrite: Promise<void> = Promise.resolve()
  private nextWrite: Promise<void> | null = null

  constructor(
    readonly path: string,
    private readonly key: Buffer,
  ) {}

  /** Null when there is none. Rejects, and leaves the file alone, when it cannot be read. */
  async read(): Promise<string | null> {
    await this.lastWrite
    const sealed = await readFile(this.path).catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return null
      throw error
    })
    return sealed && unseal(this.key, sealed)
  }

  /** Resolves once the text is on the disk. It is asked for when the write begins; null deletes. */
  write(text: () => string | null): Promise<void> {
    this.nextWrite ??= this.lastWrite.then(() => {
      this.nextWrite = null
      const content = text()
      if (content === null) return rm(this.path, { force: true })
      return writeAtomically(this.path, seal(this.key, content), { mode: 0o600 })
    })
    this.lastWrite = this.nextWrite.catch(() => {})
    return this.nextWrite
  }

  /** Resolves when no write is under way any more. */
  settled(): Promise<void> {
    return this.lastWrite
  }
}
