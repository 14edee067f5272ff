import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'

/** Numbered by the clock, in as many digits. */
const SPARE = /^spare-\d+$/
/** The browser reads all of these that it finds, and deletes those that it has done with. */
const NUMBERED = /(MANIFEST-\d+|\d+\.(log|ldb))$/

async function numberedFiles(folder: string): Promise<string[]> {
  const names = await readdir(folder, { recursive: true })
  return names.filter((name) => NUMBERED.test(name))
}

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

  /**
   * Whether a backup of an earlier release was copied over the folder. Its database then lies among
   * newer files, and the browser would take those for its latest changes.
   */
  async isAmongNewerFiles(): Promise<boolean> {
    const name = await this.latest()
    if (!name || !existsSync(this.databaseFolder)) return false
    const spare = join(this.folder, name)
    const kept = await numberedFiles(spare)
    const present = new Set(await numberedFiles(this.databaseFolder))
    if (present.size <= kept.length) return false
    for (const file of kept) {
      if (!present.has(file)) return false
      const [one, other] = [join(spare, file), join(this.databaseFolder, file)]
      if (!(await readFile(one)).equals(await readFile(other))) return false
    }
    return true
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
