/*
 * Checks how a typed name becomes a path, and when an extension may be added. It works in a real
 * temporary folder, because the code under test looks for directories and files on the disk.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { createDialogs, typedPath } from './dialogs'

const folder = mkdtempSync(join(tmpdir(), 'typed-'))
// A name that is an existing folder means a place within it, under the proposed name.
mkdirSync(join(folder, 'backups'))
afterAll(() => rmSync(folder, { recursive: true }))

test.each([
  ['journal.zip', join(folder, 'journal.zip')],
  ['journal', join(folder, 'journal.zip')],
  ['Journal 31.12.2026', join(folder, 'Journal 31.12.2026.zip')],
  ['journal.bak', join(folder, 'journal.bak')],
  ['backups', join(folder, 'backups', 'proposed.zip')],
  ['~/no such folder/journal.zip', join(homedir(), 'no such folder/journal.zip')],
  ['~journal.zip', join(folder, '~journal.zip')],
])('%j is saved as %j', (typed, path) => {
  expect(typedPath(typed, join(folder, 'proposed.zip'))).toBe(path)
})

test.runIf(process.platform === 'linux')(
  "a name chosen in the desktop's dialog gets its extension, but replaces no other file",
  async () => {
    const chosen = join(folder, 'My year')
    // Found first in the PATH, this script takes the place of zenity and prints the chosen path.
    writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${chosen}'\n`, { mode: 0o755 })
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    const save = () =>
      createDialogs(() => null).save({ defaultPath: 'journal.zip' }, new AbortController().signal)
    expect(await save()).toBe(`${chosen}.zip`)
    // Now the name with its extension belongs to a file that the dialog never asked about, so the
    // bare name is kept.
    writeFileSync(`${chosen}.zip`, 'of last year')
    expect(await save()).toBe(chosen)
    vi.unstubAllEnvs()
  },
)
