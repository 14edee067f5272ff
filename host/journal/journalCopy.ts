import { existsSync } from 'node:fs'
import { access, constants, mkdir, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { HelperEnded, HelperProcess } from '@host/platform/system/helperProcess'
import type { CopyFunctions } from './copyProcess.js'

type Name = keyof CopyFunctions

/**
 * What the library says of a file, or fails at while it reads one. A full disk or a missing right has the
 * system's own words. So have a lack of memory and a limit to a file's size, but a damaged file can ask for
 * more than any computer has.
 */
const DAMAGE = new RegExp(
  [
    // The codes that end in FULL tell of limits.
    String.raw`MDB_(?!\w+_FULL)|internal error`,
    'Invalid key size|^(Syntax|Range|Type)Error',
    'allocate memory|not enough (space|memory)|file too large',
  ].join('|'),
  'i',
)

/** No write takes so long, unless the disk stands still as well. */
const LONGEST_CLOSING_MS = 20_000

const isDamage = (error: unknown) => error instanceof HelperEnded || DAMAGE.test(String(error))

/**
 * The journal's rows in an embedded database of the host's own. It is read in another process,
 * because a damaged file may end the one that reads it.
 */
export class JournalCopy {
  private helper: HelperProcess | undefined
  /** Calls wait for each other, so that a damaged file is set aside only once. */
  private last: Promise<unknown> = Promise.resolve()

  constructor(private readonly file: string) {}

  call<N extends Name>(
    name: N,
    ...args: Parameters<CopyFunctions[N]>
  ): Promise<ReturnType<CopyFunctions[N]>> {
    return this.inTurn(() => this.callRepeatedly(name, args)) as Promise<
      ReturnType<CopyFunctions[N]>
    >
  }

  /** Rejects where the file may not be written: its library would say so too late, and not of which file. */
  async requireAccess(): Promise<void> {
    for (const path of [this.file, this.lockFile]) {
      if (existsSync(path)) await access(path, constants.R_OK | constants.W_OK)
    }
  }

  /** For when the user deletes the journal. */
  delete(): Promise<void> {
    return this.inTurn(async () => {
      await this.end()
      for (const path of [this.file, this.lockFile, this.damagedFile]) {
        await rm(path, { force: true, maxRetries: 3 })
      }
    })
  }

  /**
   * Lets what has been asked for come to its end. A process that hangs would keep the host from ending, and the
   * next one from starting: another then takes its call.
   */
  async close(): Promise<void> {
    const { helper } = this
    const limit = setTimeout(() => helper?.end(), LONGEST_CLOSING_MS)
    await this.inTurn(async () => this.end())
    clearTimeout(limit)
  }

  private end(): Promise<void> | undefined {
    const { helper } = this
    this.helper = undefined
    helper?.end()
    return helper?.ended
  }

  private get lockFile(): string {
    return `${this.file}-lock`
  }

  private get damagedFile(): string {
    return `${this.file}.damaged`
  }

  private inTurn<T>(step: () => Promise<T>): Promise<T> {
    const result = this.last.then(step)
    this.last = result.catch(() => {})
    return result
  }

  private async callRepeatedly(name: Name, args: unknown[]): Promise<unknown> {
    try {
      return await this.callOnce(name, args)
    } catch (error) {
      if (!isDamage(error)) throw error
    }
    // Something else may have ended the process.
    await this.end()
    try {
      return await this.callOnce(name, args)
    } catch (error) {
      if (!isDamage(error)) throw error
      console.error('The copy of the journal is damaged:', error)
    }
    await this.end()
    await this.beginAnew()
    // The new copy is empty, and would seem to be the end of what is read.
    if (name === 'read') throw new Error('The copy of the journal is damaged')
    return this.callOnce(name, args)
  }

  /** If a new file does no better, the old one is not at fault, and stays. */
  private async beginAnew(): Promise<void> {
    await rename(this.file, this.damagedFile)
    try {
      await this.callOnce('connect', [])
    } catch (error) {
      await this.end()
      await rename(this.damagedFile, this.file)
      throw error
    }
  }

  private async callOnce(name: Name, args: unknown[]): Promise<unknown> {
    await mkdir(dirname(this.file), { recursive: true, mode: 0o700 })
    this.helper ??= new HelperProcess(new URL('./copyProcess.js', import.meta.url), [this.file])
    return this.helper.call(name, args)
  }
}
