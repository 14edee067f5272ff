/*
 * Checks on real temporary folders that keys and settings survive trouble with the credential
 * store, the key file and the disk. Most steps load the same folder again and compare the result,
 * because the danger is a new key or a changed file that makes older data unreadable. The settings
 * tests take their key from loadSecrets, as the store needs one of the right length.
 */
import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@host/disk/testing/temporaryFolder'
import { expect, test } from 'vitest'
import { MemoryPlatform } from '../../platform/memory/memoryPlatform'
import { loadSecrets } from './secrets'
import { SettingsStore } from './settingsStore'

const deny = () => Promise.reject(new Error('AccessDenied'))
/**
 * Creating a secret with this store falls back to the key file, while reading one that the store
 * should hold fails.
 */
const denied = { read: deny, write: deny }

test('a key in the credential store is never replaced while it is locked or gone', async () => {
  const folder = temporaryFolder()
  const { credentials, storedCredentials } = new MemoryPlatform({ userDataFolder: folder })
  const secrets = await loadSecrets(folder, credentials, {})
  // The file names just the account. The secret itself is in the store.
  expect(readFileSync(join(folder, 'keys.json'), 'utf8')).not.toContain(
    [...storedCredentials.values()][0],
  )

  await expect(loadSecrets(folder, denied, {})).rejects.toThrow('credential store')
  await expect(
    loadSecrets(folder, { ...credentials, read: async () => null }, {}),
  ).rejects.toThrow()
  // Equal keys show that neither failed start wrote a new secret.
  expect(await loadSecrets(folder, credentials, {})).toEqual(secrets)
})

test('without a credential store, each installation has its own owner-only key file', async () => {
  const folder = temporaryFolder()
  const secrets = await loadSecrets(folder, denied, {})
  expect(await loadSecrets(folder, denied, {})).toEqual(secrets)
  expect(await loadSecrets(temporaryFolder(), denied, {})).not.toEqual(secrets)
  const keyFile = join(folder, 'keys.json')
  // The mask picks the permission bits of group and others. Windows has no such bits to check.
  if (process.platform !== 'win32') expect(statSync(keyFile).mode & 0o077).toBe(0)

  // JSON.parse refuses a leading byte order mark, which the decoder removes. The line end is plain
  // white space to it.
  const savedInAnEditor = `\uFEFF${readFileSync(keyFile, 'utf8')}\r\n`
  writeFileSync(keyFile, savedInAnEditor)
  expect(await loadSecrets(folder, denied, {})).toEqual(secrets)
})

test('settings that cannot be read stop the start and stay as they are', async () => {
  const folder = temporaryFolder()
  const { encryptionKey, passphraseKey } = await loadSecrets(folder, null, {})
  const store = await SettingsStore.open(folder, encryptionKey)
  // The values change at once and in this order, so the write that they share holds b alone.
  await Promise.all([store.set('a', 1), store.set('b', 2), store.delete('a')])

  // A key of the right length that is still the wrong one, so the authentication tag does not
  // match.
  await expect(SettingsStore.open(folder, passphraseKey)).rejects.toThrow('cannot be read')
  // settings.bin is still there, so a new secret must not be made.
  rmSync(join(folder, 'keys.json'))
  await expect(loadSecrets(folder, null, {})).rejects.toThrow('cannot be read')

  expect(readdirSync(folder)).toEqual(['settings.bin'])
  const reopened = await SettingsStore.open(folder, encryptionKey)
  expect([reopened.get('a'), reopened.get('b')]).toEqual([undefined, 2])
})

test('a setting that could not be written does not come into force with the next one', async () => {
  const folder = temporaryFolder()
  const { encryptionKey } = await loadSecrets(folder, null, {})
  const store = await SettingsStore.open(folder, encryptionKey)
  await store.set('passcode', 'digest')
  const [kept, file] = ['kept', 'settings.bin'].map((name) => join(folder, name)) as [
    string,
    string,
  ]
  renameSync(file, kept)
  // A folder that is not empty takes the file's place, so the writes fail.
  mkdirSync(join(file, 'in the way'), { recursive: true })
  await expect(store.delete('passcode')).rejects.toThrow()
  await expect(store.set('timeout', 5)).rejects.toThrow()
  rmSync(file, { recursive: true })
  renameSync(kept, file)

  // This write holds the whole map. It would also carry the failed deletion and the failed
  // timeout, had they not been undone in memory.
  await store.set('theme', 'dark')
  const reopened = await SettingsStore.open(folder, encryptionKey)
  expect(reopened.get('passcode')).toBe('digest')
  expect(reopened.get('timeout')).toBeUndefined()
})
