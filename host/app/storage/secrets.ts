/*
 * Finds or creates the one secret of an installation and derives the keys from it. If the folder
 * already holds a key file or encrypted data, the secret must be readable, or the start fails.
 * Otherwise a new one is made and kept in the system's credential store, or in the key file if
 * that store does not hold it. The derived keys are not written here, since the same secret gives
 * them again.
 */
import { hkdfSync, randomBytes, randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Settings } from '@shared/config/publicConfig'
import { z } from 'zod'
import { closeToOthers } from '../../disk/closeToOthers'
import { writeAtomically } from '../../disk/writeAtomically'
import type { Credentials } from '../../platform/desktopPlatform'
import type { SecretsProvider } from '../context'
import { SETTINGS_FILE } from './settingsStore'

const KEY_FILE = 'keys.json'
/** What an installation holds once it is in use. */
export const ENCRYPTED_DATA = [SETTINGS_FILE, 'files', 'incomingFiles']

/**
 * 32 bytes in hex. Decoding hex stops silently at the first bad character, so a damaged secret
 * that got past this would give other keys instead of an error.
 */
const secretText = z.string().regex(/^[0-9a-f]{64}$/)

/** Says where the installation's one secret is kept. Every key is derived from that secret. */
const keyRecord = z.discriminatedUnion('store', [
  z.object({ store: z.literal('system'), account: z.string() }),
  z.object({ store: z.literal('file'), secret: secretText }),
])

async function readSecret(
  path: string,
  credentials: Credentials | null,
  dependents: string[],
): Promise<string> {
  // Names the culprit in the error: the key file, until its record has pointed to the credential
  // store.
  let place = path
  try {
    // A decoder, since some text editors put a byte order mark in front.
    const text = new TextDecoder().decode(await readFile(path))
    const record = keyRecord.parse(JSON.parse(text))
    if (record.store === 'file') return record.secret
    place = "the system's credential store"
    // Without a credential store, or without an entry in it, this is undefined or null, which the
    // pattern rejects.
    return secretText.parse(await credentials?.read(record.account))
  } catch (cause) {
    const advice = `Nothing was changed. Unlock or restore it, then start again.
If it is lost for good, so are the photos and other files, but not the texts of the entries.
To open those, move these out of ${dirname(path)} and start again: ${dependents.join(', ')}`
    throw new Error(`The encryption key in ${place} cannot be read. ${advice}`, { cause })
  }
}

async function keepInSystem(credentials: Credentials, account: string, secret: string) {
  try {
    await credentials.write(account, secret)
    // Reading it back shows that the store really holds the secret. If not, or if either call
    // throws, the caller uses the file instead.
    return (await credentials.read(account)) === secret
  } catch {
    return false
  }
}

async function createSecret(path: string, credentials: Credentials | null): Promise<string> {
  const secret = randomBytes(32).toString('hex')
  // A random account keeps installations that share one credential store from overwriting each
  // other's secret.
  const account = randomUUID()
  const isInSystem = credentials && (await keepInSystem(credentials, account, secret))
  const record = isInSystem ? { store: 'system', account } : { store: 'file', secret }
  // Written after the credential store has proved itself, so the record never points to a secret
  // that was not stored.
  await writeAtomically(path, JSON.stringify(record), { mode: 0o600 })
  return secret
}

/** Makes the keys at the first start. A key that is lost or unreadable is never replaced. */
export async function loadSecrets(
  userDataFolder: string,
  credentials: Credentials | null,
  settings: Settings,
): Promise<SecretsProvider> {
  const path = join(userDataFolder, KEY_FILE)
  await closeToOthers(path)
  // Data without its key file counts too: a folder with settings.bin alone leads to readSecret,
  // which fails, and not to a new secret that could not open it.
  const dependents = [KEY_FILE, ...ENCRYPTED_DATA].filter((name) =>
    existsSync(join(userDataFolder, name)),
  )
  const secret = dependents.length
    ? await readSecret(path, credentials, dependents)
    : await createSecret(path, settings.RIDEVA_KEY_STORE === 'file' ? null : credentials)
  // The purpose separates the keys from each other. Changing one of these strings changes its key,
  // and what was encrypted with the old key no longer opens.
  const derive = (purpose: string, length: number) =>
    Buffer.from(hkdfSync('sha256', Buffer.from(secret, 'hex'), '', purpose, length))

  return {
    version: '1',
    encryptionKey: derive('settings', 32),
    fileSystemEncryptionKey: derive('media key', 32),
    fileSystemEncryptionIV: derive('media iv', 16),
    passphraseKey: derive('passphrases', 32),
    googleApiKey: settings.RIDEVA_GOOGLE_API_KEY || null,
    mapTilerKey: settings.RIDEVA_MAP_TILER_KEY || null,
    googleAnalyticsSecret: settings.RIDEVA_ANALYTICS_SECRET || null,
    openDevToolKey: settings.RIDEVA_DEV_TOOLS_KEY?.toUpperCase() || null,
  }
}
