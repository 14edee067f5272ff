import { existsSync } from 'node:fs'
import { access, constants, link, mkdir, readdir, rename, rm } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'

const FORMER = 'former-'
/** Each may be as large as the journal. */
const MOST_KEPT = 3

/**
 * Second names for the files in which the browser keeps its databases. When it finds a database
 * damaged it deletes the files, and what is left of them lasts under these names.
 */
export class FormerFiles {
  private readonly links: string

  constructor(
    private readonly databaseFolder: string,
    private readonly folder: string,
  ) {
    this.links = join(folder, 'links')
  }

  /** Call it before the browser starts. It rejects when the browser could not write to its files. */
  async hold(): Promise<void> {
    await this.release()
    if (!existsSync(this.databaseFolder)) return
    const entries = await readdir(this.databaseFolder, { recursive: true, withFileTypes: true })
    for (const entry of entries) {
      const path = join(entry.parentPath, entry.name)
      // The browser says nothing of a journal that is read-only, as some backups are.
      await access(path, constants.W_OK)
      if (!entry.isFile()) continue
      const target = join(this.links, relative(this.databaseFolder, path))
      await mkdir(dirname(target), { recursive: true, mode: 0o700 })
      // Some disks have no links. Then nothing is kept but the copy.
      await link(path, target).catch(() => {})
    }
  }

  /**
   * Call it once the browser has read its databases whole. What a program has open cannot be deleted on
   * Windows, by any of its names: the next start does it.
   */
  async release(): Promise<void> {
    await rm(this.links, { recursive: true, force: true }).catch(() => {})
  }

  /** For when the user deletes the journal. */
  async delete(): Promise<void> {
    await this.release()
    for (const name of await readdir(this.folder)) {
      const path = join(this.folder, name)
      if (path !== this.links) await rm(path, { recursive: true, force: true, maxRetries: 3 })
    }
  }

  /** Keeps the files, and answers where; "" if there were none. */
  async keep(mostKept = MOST_KEPT): Promise<string> {
    return existsSync(this.links) ? this.moveAside(this.links, mostKept) : ''
  }

  /** Lets the browser begin new databases where it can neither read nor replace its own. */
  async clearTheWay(): Promise<string> {
    await this.release()
    return this.moveAside(this.databaseFolder)
  }

  /** For when the new ones do not open either. */
  async putBack(folder: string): Promise<void> {
    await rm(this.databaseFolder, { recursive: true, force: true, maxRetries: 3 })
    await rename(folder, this.databaseFolder)
  }

  private async moveAside(folder: string, mostKept = MOST_KEPT): Promise<string> {
    await mkdir(this.folder, { recursive: true, mode: 0o700 })
    const name = `${FORMER}${new Date().toISOString().replaceAll(/\W/g, '-')}`
    await rename(folder, join(this.folder, name))
    const former = (await readdir(this.folder)).filter((other) => other.startsWith(FORMER)).sort()
    for (const old of former.slice(0, -mostKept)) {
      if (old !== name) await rm(join(this.folder, old), { recursive: true, force: true })
    }
    return join(this.folder, name)
  }
}
