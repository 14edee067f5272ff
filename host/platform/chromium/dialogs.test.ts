import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { typedPath } from './dialogs'

const folder = mkdtempSync(join(tmpdir(), 'typed-'))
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
