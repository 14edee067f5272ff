import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { watchPlace } from '../../disk/watchPlace'
import { writeAtomically } from '../../disk/writeAtomically'
import { seal, unseal } from './seal'

/**
 * A private text in the user-data folder. One write at a time; all changes made meanwhile share the next.
 * While that folder is elsewhere, none succeeds: nobody would look for the text where it was.
 */
export class SealedFile {
  readonly path: string
  private readonly isInPlace: () => Promise<boolean>
  private lastWrite: Promise<void> = Promise.resolve()
  private nextWrite: Promise<void> | null = null

  constructor(
    private readonly userDataFolder: string,
    name: string,
    private readonly key: Buffer,
  ) {
    this.path = join(userDataFolder, name)
    this.isInPlace = watchPlace(userDataFolder)
  }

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
    this.nextWrite ??= this.lastWrite.then(async () => {
      const isInPlace = await this.isInPlace()
      this.nextWrite = null
      if (!isInPlace) throw new Error(`${this.userDataFolder} has been moved`)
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
