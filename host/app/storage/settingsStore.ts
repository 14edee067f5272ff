import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { writeAtomically } from '../../disk/writeAtomically'
import { seal, unseal } from './seal'

export const SETTINGS_FILE = 'settings.bin'

/** The encrypted key-value store. A change resolves once it is on the disk. */
export class SettingsStore {
  private lastWrite: Promise<void> = Promise.resolve()
  private nextWrite: Promise<void> | null = null

  private constructor(
    private readonly path: string,
    private readonly key: Buffer,
    private readonly values: Map<string, unknown>,
  ) {}

  /** Rejects, and leaves the file alone, when it cannot be read. */
  static async open(userDataFolder: string, key: Buffer): Promise<SettingsStore> {
    const path = join(userDataFolder, SETTINGS_FILE)
    try {
      const entries = existsSync(path) ? JSON.parse(unseal(key, await readFile(path))) : []
      return new SettingsStore(path, key, new Map(entries))
    } catch (cause) {
      const advice = 'Restore it from a backup, or move it away to start with default settings.'
      throw new Error(`The settings in ${path} cannot be read. ${advice}`, { cause })
    }
  }

  get(key: string, fallback?: unknown): unknown {
    return this.values.has(key) ? this.values.get(key) : fallback
  }

  set(key: string, value: unknown): Promise<void> {
    this.values.set(key, value)
    return this.save()
  }

  delete(key: string): Promise<void> {
    this.values.delete(key)
    return this.save()
  }

  /** Resolves when no write is under way any more. */
  settled(): Promise<void> {
    return this.lastWrite
  }

  /** One write at a time; all changes made meanwhile share the next. */
  private save(): Promise<void> {
    this.nextWrite ??= this.lastWrite.then(() => {
      this.nextWrite = null
      const sealed = seal(this.key, JSON.stringify([...this.values]))
      return writeAtomically(this.path, sealed, { mode: 0o600 })
    })
    this.lastWrite = this.nextWrite.catch(() => {})
    return this.nextWrite
  }
}
