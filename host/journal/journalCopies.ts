import { constants, existsSync } from 'node:fs'
import { access, mkdir, readdir, rename, rm } from 'node:fs/promises'
import { basename, join, relative } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { RestoredJournal } from '@shared/channels/app'
import { continuesCopy, copyFiles } from './copyFiles'
import { readDatabase, type DatabaseState } from './databaseFiles'

const SPARE_NAME = /^spare-(\d+)$/
const LOOKS = 4

interface Spare {
  folder: string
  date: number
  state: DatabaseState
}

/**
 * Keeps spare sets of the files in which the browser holds the journal. Left alone, the browser
 * deletes a database that it finds damaged, and begins an empty one.
 */
export class JournalCopies {
  private readonly name: string
  private readonly database: string
  /** Long texts lie outside the database, in files of their own. */
  private readonly longTexts: string
  private readonly draft: string
  private hasMovedOn = false

  constructor(
    private readonly databaseFolder: string,
    origin: string,
    private readonly folder: string,
  ) {
    this.name = `${origin.replace('://', '_')}_0`
    this.database = `${this.name}.indexeddb.leveldb`
    this.longTexts = `${this.name}.indexeddb.blob`
    this.draft = join(folder, 'draft')
  }

  /**
   * Call it before the browser opens the journal. Puts a spare in the place of a damaged journal;
   * where there is none, it rejects and leaves everything as it is.
   */
  async settle(): Promise<RestoredJournal | null> {
    this.hasMovedOn = await this.findUnknownFiles()
    if (this.hasMovedOn) return null
    const spares = await this.spares()
    const [latest] = spares
    const { journal, damage } = await this.lookRepeatedly(latest)
    if (damage) return this.restore(spares, damage)
    if (journal) await this.requireWritable()
    if (journal && !isSame(journal, latest)) {
      // The last run did not end cleanly. Its new tables are shared, not copied, to start without
      // delay; as the browser has yet to read them all, the spare before this one stays too.
      const sources = [...foldersOf(latest), this.databaseFolder]
      await this.addSpare(journal, sources, latest).catch(console.error)
    }
    return null
  }

  /** The browser does not open a journal that is read-only, as some backups are, and says nothing. */
  private async requireWritable(): Promise<void> {
    const folder = join(this.databaseFolder, this.database)
    for (const path of [folder, join(folder, 'LOCK')]) {
      if (existsSync(path)) await access(path, constants.W_OK)
    }
  }

  /** Call it when the browser has closed. It rejects, and keeps the spare, if the journal is lost. */
  async renew(): Promise<void> {
    if (this.hasMovedOn) return
    const [latest] = await this.spares()
    const journal = await this.readJournal(latest)
    if (journal && !isSame(journal, latest)) await this.addSpare(journal, foldersOf(latest))
  }

  /** Whether the browser has deleted the journal since it opened it. */
  async isJournalLost(): Promise<boolean> {
    if (this.hasMovedOn) return false
    const [latest] = await this.spares()
    const { damage } = await this.lookRepeatedly(latest)
    return Boolean(latest && damage)
  }

  /** For when the user deletes the journal. */
  delete(): Promise<void> {
    return rm(this.folder, { recursive: true, force: true, maxRetries: 3 })
  }

  /**
   * A later release of the browser may keep the journal in files of another kind. No old spare may
   * then take their place, or lie beside them.
   */
  private async findUnknownFiles(): Promise<boolean> {
    const names = existsSync(this.databaseFolder) ? await readdir(this.databaseFolder) : []
    const known = [this.database, this.longTexts]
    for (const name of names) {
      if (!name.startsWith(this.name) || known.includes(name)) continue
      // An empty folder stays behind when such a journal is deleted.
      const files = await readdir(join(this.databaseFolder, name)).catch(() => [name])
      if (files.length > 0) return true
    }
    return false
  }

  private read(folder: string): Promise<DatabaseState | null> {
    return readDatabase(join(folder, this.database))
  }

  private pathsOf(names: string[]): string[] {
    return names.map((name) => join(this.database, name))
  }

  private async longTextsIn(folder: string): Promise<string[]> {
    const longTexts = join(folder, this.longTexts)
    if (!existsSync(longTexts)) return []
    const found = await readdir(longTexts, { recursive: true, withFileTypes: true })
    return found
      .filter((entry) => entry.isFile())
      .map(({ parentPath, name }) => relative(folder, join(parentPath, name)))
  }

  /** Those that could be opened, the newest first. */
  private async spares(): Promise<Spare[]> {
    const names = existsSync(this.folder) ? await readdir(this.folder) : []
    const found = names.map(async (name) => {
      const folder = join(this.folder, name)
      const date = Number(SPARE_NAME.exec(name)?.[1])
      const state = date ? await this.read(folder).catch(() => null) : null
      return state ? [{ folder, date, state }] : []
    })
    return (await Promise.all(found)).flat().sort((one, other) => other.date - one.date)
  }

  /** The browser may be writing: here, or when a host is killed and started again at once. */
  private async lookRepeatedly(latest?: Spare) {
    for (let look = 1; ; look++) {
      try {
        return { journal: await this.readJournal(latest) }
      } catch (damage) {
        if (look < LOOKS) {
          await delay(look * 300)
          continue
        }
        if (isRefusal(damage as NodeJS.ErrnoException)) throw damage
        return { damage }
      }
    }
  }

  /** Rejects unless the journal is whole and goes on from the spare. Null where none was begun. */
  private async readJournal(spare?: Spare): Promise<DatabaseState | null> {
    const journal = await this.read(this.databaseFolder)
    if (!spare) return journal
    if (!journal) throw new Error('The database is gone')
    const { changes, generation, files } = spare.state
    if (journal.changes < changes || journal.generation < generation) {
      throw new Error('Another database is in its place')
    }
    const kept = this.pathsOf(
      files.filter((name) => name !== 'CURRENT' && journal.files.includes(name)),
    )
    // The browser deletes the long texts of deleted entries, but then it has also made changes.
    if (isSame(journal, spare)) kept.push(...(await this.longTextsIn(spare.folder)))
    for (const path of kept) {
      if (await continuesCopy(join(this.databaseFolder, path), join(spare.folder, path))) continue
      throw new Error(`${path} has changed where the browser only adds`)
    }
    return journal
  }

  /** All spares but the new and the given one go, once the new one is known to be whole. */
  private async addSpare(journal: DatabaseState, shared: string[], kept?: Spare): Promise<void> {
    await this.fillDraft(this.databaseFolder, journal, shared)
    const name = `spare-${Date.now()}`
    await rename(this.draft, join(this.folder, name))
    const names = [name, kept && basename(kept.folder)]
    for (const each of await readdir(this.folder)) {
      if (!SPARE_NAME.test(each) || names.includes(each)) continue
      await rm(join(this.folder, each), { recursive: true })
    }
  }

  /** A draft that a crash left behind is replaced. */
  private async fillDraft(from: string, state: DatabaseState, shared?: string[]): Promise<void> {
    await rm(this.draft, { recursive: true, force: true })
    const names = [...this.pathsOf(state.files), ...(await this.longTextsIn(from))]
    try {
      await copyFiles(names, from, this.draft, shared)
      const copy = await this.read(this.draft)
      if (copy?.changes !== state.changes) throw new Error('The copy of the journal is not whole')
    } catch (error) {
      await rm(this.draft, { recursive: true, force: true })
      throw error
    }
  }

  private async restore([spare, ...earlier]: Spare[], damage: unknown): Promise<RestoredJournal> {
    console.error('The journal is damaged:', damage)
    if (!spare) {
      const place = join(this.databaseFolder, this.database)
      const advice = 'Restore it from a backup, or move it away to start with an empty one.'
      throw new Error(`The journal in ${place} is damaged. Nothing was changed. ${advice}`)
    }
    await this.fillDraft(spare.folder, spare.state)
    const folder = join(this.folder, `damaged-${new Date().toISOString().replaceAll(/\W/g, '-')}`)
    await mkdir(folder)
    await mkdir(this.databaseFolder, { recursive: true })
    // The database goes first and comes last: without it, the next start restores the journal again.
    await move(this.databaseFolder, folder, [this.database, this.longTexts])
    await move(this.draft, this.databaseFolder, [this.longTexts, this.database])
    // If the browser finds damage in this one too, it is the turn of the one before.
    if (earlier.length > 0) await rm(spare.folder, { recursive: true })
    return { date: spare.date, folder }
  }
}

/** Whether the system did not let the host read the journal, which says nothing against its files. */
const isRefusal = ({ syscall, code = '' }: NodeJS.ErrnoException) =>
  syscall !== undefined && !['ENOENT', 'EIO'].includes(code)

const foldersOf = (spare?: Spare) => (spare ? [spare.folder] : [])

const isSame = ({ changes, generation }: DatabaseState, spare?: Spare) =>
  changes === spare?.state.changes && generation === spare.state.generation

async function move(from: string, to: string, names: string[]): Promise<void> {
  for (const name of names) {
    if (existsSync(join(from, name))) await rename(join(from, name), join(to, name))
  }
}
