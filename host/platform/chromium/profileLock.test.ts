/*
 * Puts different kinds of lock into an empty profile and checks by the folder's listing which of
 * them `dropForeignLock` leaves.
 */
import { readdir, symlink, writeFile } from 'node:fs/promises'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { temporaryFolder } from '@host/disk/testing/temporaryFolder'
import { expect, test } from 'vitest'
import { dropForeignLock } from './profileLock'

test.runIf(process.platform === 'linux').each([
  ["another computer's", (path: string) => symlink('elsewhere-1', path), []],
  ['the plain file that a copy made of it', (path: string) => writeFile(path, 'a-1'), []],
  ["this computer's", (path: string) => symlink(`${hostname()}-1`, path), ['SingletonLock']],
])('the lock of a profile goes unless this computer holds it: %s', async (_, make, left) => {
  const profile = temporaryFolder()
  // The links point to nothing. Their target text alone carries the host name, and `readdir` lists
  // them without following.
  await make(join(profile, 'SingletonLock'))
  await dropForeignLock(profile)
  expect(await readdir(profile)).toEqual(left)
})
