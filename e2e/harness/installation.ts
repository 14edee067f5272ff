import { existsSync, readFileSync } from 'node:fs'
import { appendFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { loadSecrets } from '@host/app/storage/secrets'
import { SettingsStore } from '@host/app/storage/settingsStore'

export const projectRoot = fileURLToPath(new URL('../..', import.meta.url))

const FAKE_MEDIA = '--use-fake-device-for-media-stream --use-fake-ui-for-media-stream'

export interface LaunchOptions {
  /** Keys of the settings store, by default onboarding seen. A null leaves a key out. */
  settings?: Record<string, unknown>
  /** Added to the host's environment: `RIDEVA_*` addresses of stand-ins, `TZ` and the like. */
  env?: Record<string, string>
  /** A synthetic camera and microphone. */
  fakeMedia?: boolean
  /** The user-data folder's path within the installation. */
  folder?: string
}

/** The folders of one temporary installation, which outlast a restart. */
export class Installation {
  readonly userData: string
  /** For the test's own files. */
  readonly files: string
  /** A command with its arguments, through which the host is started from now on. */
  launcher: string[] = []

  private constructor(
    private readonly root: string,
    private readonly options: LaunchOptions,
  ) {
    this.userData = join(root, options.folder ?? 'data')
    this.files = join(root, 'files')
  }

  static async create(options: LaunchOptions): Promise<Installation> {
    const created = new Installation(await mkdtemp(join(tmpdir(), 'rideva-')), options)
    await mkdir(created.files)
    // As after a reset. Settings without it would tell of a journal that was lost.
    await mkdir(join(created.userData, 'journal'), { recursive: true })
    await Promise.all([created.presetSettings(), created.replaceSystemOpener()])
    return created
  }

  private async presetSettings(): Promise<void> {
    const { encryptionKey } = await loadSecrets(this.userData, null, {})
    const store = await SettingsStore.open(this.userData, encryptionKey)
    const settings = {
      seenOnboard: 'YES',
      mainWindowWidth: 1280,
      mainWindowHeight: 860,
      ...this.options.settings,
    }
    const given = Object.entries(settings).filter(([, value]) => value !== null)
    await Promise.all(given.map(([key, value]) => store.set(key, value)))
  }

  private async replaceSystemOpener(): Promise<void> {
    const script = `#!/bin/sh\nprintf '%s\\n' "$1" >> "${join(this.root, 'links')}"\n`
    await mkdir(join(this.root, 'bin'))
    for (const name of ['xdg-open', 'open']) {
      await writeFile(join(this.root, 'bin', name), script, { mode: 0o755 })
    }
  }

  environment(): NodeJS.ProcessEnv {
    // A developer's own service settings must never reach a test.
    const built = JSON.parse(readFileSync(join(projectRoot, '.output/settings.json'), 'utf8'))
    const { RIDEVA_BROWSER_ARGS: browserArgs = '' } = { ...process.env, ...this.options.env }
    return {
      ...process.env,
      ...Object.fromEntries(Object.keys(built).map((name) => [name, ''])),
      PATH: [join(this.root, 'bin'), process.env.PATH].join(delimiter),
      RIDEVA_USER_DATA: this.userData,
      RIDEVA_HEADLESS: process.env.RIDEVA_HEADLESS ?? '1',
      RIDEVA_DEBUG_PORT: '0',
      RIDEVA_DIALOG_ANSWERS: join(this.root, 'dialogs'),
      ...this.options.env,
      RIDEVA_BROWSER_ARGS: `${browserArgs} ${this.options.fakeMedia ? FAKE_MEDIA : ''}`,
    }
  }

  answerDialog(paths: string[]): Promise<void> {
    return appendFile(join(this.root, 'dialogs'), `${JSON.stringify(paths)}\n`)
  }

  openedLinks(): string[] {
    const path = join(this.root, 'links')
    return existsSync(path) ? readFileSync(path, 'utf8').split('\n').filter(Boolean) : []
  }

  remove(): Promise<void> {
    return rm(this.root, { recursive: true, force: true, maxRetries: 10 })
  }
}
