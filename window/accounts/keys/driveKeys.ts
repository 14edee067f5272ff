import { toPem } from './bytes'
import { DriveCipher, randomTestText, RSA_OAEP, type DriveKeys } from './driveCipher'
import { unwrapPrivateKey, wrapPrivateKey } from './pkcs8'

export const PASSPHRASE_LENGTH = { min: 6, max: 32 } as const

export interface DriveEncryption extends DriveKeys {
  /** The text with which the keys were tested. */
  testData: string
}

/** Nothing is handed out that has not been opened again: it would lock a journal for good. */
async function wrapAndTest(publicKey: string, pkcs8: ArrayBuffer, passphrase: string) {
  const keys = { publicKey, encryptedPrivateKey: await wrapPrivateKey(pkcs8, passphrase) }
  const testData = randomTestText()
  await DriveCipher.open(keys, passphrase, testData)
  return { ...keys, testData }
}

/** Nothing for a passphrase that is too short or too long. */
export async function createDriveKeys(passphrase: string): Promise<DriveEncryption | undefined> {
  const { min, max } = PASSPHRASE_LENGTH
  if (passphrase.length < min || passphrase.length > max) return undefined
  const pair = await crypto.subtle.generateKey(
    { ...RSA_OAEP, modulusLength: 4096, publicExponent: Uint8Array.of(1, 0, 1) },
    true,
    ['encrypt', 'decrypt'],
  )
  const publicKey = toPem('PUBLIC KEY', await crypto.subtle.exportKey('spki', pair.publicKey))
  const pkcs8 = await crypto.subtle.exportKey('pkcs8', pair.privateKey)
  return wrapAndTest(publicKey, pkcs8, passphrase).catch(() => undefined)
}

/** Nothing when the old passphrase does not open the key. */
export function changeDrivePassphrase(
  oldPassphrase: string,
  newPassphrase: string,
  publicKey: string,
  encryptedPrivateKey: string,
): Promise<DriveEncryption | undefined> {
  return unwrapPrivateKey(encryptedPrivateKey, oldPassphrase)
    .then((pkcs8) => wrapAndTest(publicKey, pkcs8, newPassphrase))
    .catch(() => undefined)
}

export function verifyDrivePassphrase(
  publicKey: string,
  encryptedPrivateKey: string,
  passphrase: string,
): Promise<boolean> {
  return DriveCipher.open({ publicKey, encryptedPrivateKey }, passphrase).then(
    () => true,
    () => false,
  )
}
