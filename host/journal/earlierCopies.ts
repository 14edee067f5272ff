import { existsSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'

/** Numbered by the clock, in as many digits. */
const SPARE = /^spare-\d+$/

/** What earlier releases keep in place of the copy of the rows: the browser's files, as a whole. */
export class EarlierCopies {
  constructor(
    private readonly folder: string,
    private readonly databaseFolder: string,
  ) {}

  /** Then an earlier release has run since the copy of the rows was made. */
  get exist(): boolean {
    return existsSync(this.folder)
  }

  async hasSpare(): Promise<boolean> {
    return Boolean(await this.latest())
  }

  private async latest(): Promise<string | undefined> {
    const names = this.exist ? await readdir(this.folder) : []
    return names
      .filter((name) => SPARE.test(name))
      .sort()
      .at(-1)
  }

  /** Call it before the browser starts. One that turns out to be damaged is not tried again. */
  async putBack(): Promise<void> {
    const name = await this.latest()
    if (!name) return
    console.error(`The journal is gone, and begins as it was in ${name}`)
    const spare = join(this.folder, name)
    await mkdir(this.databaseFolder, { recursive: true, mode: 0o700 })
    // The long texts come before the database that names them.
    for (const part of (await readdir(spare)).sort()) {
      const target = join(this.databaseFolder, part)
      await rm(target, { recursive: true, force: true, maxRetries: 3 })
      await rename(join(spare, part), target)
    }
    await rm(spare, { recursive: true })
  }

  delete(): Promise<void> {
    return rm(this.folder, { recursive: true, force: true, maxRetries: 3 })
  }
}
