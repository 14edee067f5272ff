import { SealedFile } from './sealedFile'

export const SETTINGS_FILE = 'settings.bin'

/** The encrypted key-value store. A change resolves once it is on the disk. */
export class SettingsStore {
  private constructor(
    private readonly file: SealedFile,
    private readonly values: Map<string, unknown>,
  ) {}

  /** Rejects, and leaves the file alone, when it cannot be read. */
  static async open(userDataFolder: string, key: Buffer): Promise<SettingsStore> {
    const file = new SealedFile(userDataFolder, SETTINGS_FILE, key)
    try {
      return new SettingsStore(file, new Map(JSON.parse((await file.read()) ?? '[]')))
    } catch (cause) {
      // Without them, the journal would open also with another installation's key, which reads no photo.
      const advice =
        'Restore it and keys.json from the same backup. ' +
        'Only if keys.json is the right one, move settings.bin away to start with default settings.'
      throw new Error(`The settings in ${file.path} cannot be read. ${advice}`, { cause })
    }
  }

  get(key: string, fallback?: unknown): unknown {
    return this.values.has(key) ? this.values.get(key) : fallback
  }

  set(key: string, value: unknown): Promise<void> {
    return this.change(key, value)
  }

  delete(key: string): Promise<void> {
    return this.change(key, undefined)
  }

  /** Resolves when no write is under way any more. */
  settled(): Promise<void> {
    return this.file.settled()
  }

  /** What cannot be written does not hold: the next write would bring it back after its failure was told. */
  private async change(key: string, value: unknown): Promise<void> {
    const before = this.values.get(key)
    this.put(key, value)
    try {
      await this.file.write(() => JSON.stringify([...this.values]))
    } catch (error) {
      if (this.values.get(key) === value) this.put(key, before)
      throw error
    }
  }

  private put(key: string, value: unknown): void {
    if (value === undefined) this.values.delete(key)
    else this.values.set(key, value)
  }
}
