import { constants, createDecipheriv, createPrivateKey, privateDecrypt } from 'node:crypto'
import type { Decipher, KeyObject } from 'node:crypto'
import type { MediaEncryption } from '@shared/channels/media'
import { z } from 'zod'

export const fileKey = z.object({ encryptedSharedKey: z.string(), iv: z.string() })
export const mediaEncryption = fileKey.extend({
  encryptedPrivateKey: z.string(),
  passphrase: z.string(),
})

type FileKey = z.output<typeof fileKey>

function openPrivateKey(pem: string, passphrase: string): KeyObject | null {
  const base64 = pem.replace(/-----(BEGIN|END) ENCRYPTED PRIVATE KEY-----|\s/g, '')
  try {
    const key = Buffer.from(base64, 'base64')
    return createPrivateKey({ key, format: 'der', type: 'pkcs8', passphrase })
  } catch (error) {
    console.error('Unable to open the private key: ', error)
    return null
  }
}

const opened = new Map<string, KeyObject | null>()

/**
 * Null when the passphrase is wrong or the text is damaged. Each is opened once: whoever made the key
 * decides how long that takes, nothing else is answered meanwhile, and every photo needs it.
 */
export function importEncryptedPrivateKey(pem: string, passphrase: string): KeyObject | null {
  const name = JSON.stringify([pem, passphrase])
  const key = opened.has(name) ? opened.get(name)! : openPrivateKey(pem, passphrase)
  opened.set(name, key)
  return key
}

/** Decrypts one RSA-OAEP block: a file's key, or one line of an encrypted text. */
export function unwrapSharedKey(base64: string, privateKey: KeyObject): Buffer {
  return privateDecrypt(
    { key: privateKey, padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: 'sha256' },
    Buffer.from(base64, 'base64'),
  )
}

export function fileDecipher(file: FileKey, privateKey: KeyObject | null): Decipher {
  if (!privateKey) throw new Error('The drive is locked')
  const key = unwrapSharedKey(file.encryptedSharedKey, privateKey)
  return createDecipheriv('aes-128-cbc', key, Buffer.from(file.iv, 'base64'))
}

export function mediaDecipher(encryption: MediaEncryption): Decipher {
  const { encryptedPrivateKey, passphrase } = encryption
  return fileDecipher(encryption, importEncryptedPrivateKey(encryptedPrivateKey, passphrase))
}
