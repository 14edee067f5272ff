/*
 * Encrypts test files, each with a random AES key and IV of its own, and each AES key with an RSA
 * key made when the module loads. Only the exported private key and its passphrase lead back to
 * the plain bytes.
 */
import { createCipheriv, generateKeyPairSync, publicEncrypt, randomBytes } from 'node:crypto'

const passphrase = 'open sesame'
const { publicKey, privateKey } = generateKeyPairSync('rsa', {
  modulusLength: 2048,
  publicKeyEncoding: { type: 'spki', format: 'pem' },
  privateKeyEncoding: { type: 'pkcs8', format: 'pem', cipher: 'aes-256-cbc', passphrase },
})

/** The keys of an end-to-end encrypted drive. */
export const drive = { encryptedPrivateKey: privateKey, passphrase }

/**
 * Takes at most 190 bytes: OAEP with SHA-256 uses 66 of the 256 bytes in a 2048-bit block.
 */
export function encryptBlock(plain: Uint8Array): string {
  return publicEncrypt({ key: publicKey, oaepHash: 'sha256' }, plain).toString('base64')
}

/** A media file as the drive's server holds it. */
export function encryptFile(plain: string) {
  const [key, iv] = [randomBytes(16), randomBytes(16)]
  const cipher = createCipheriv('aes-128-cbc', key, iv)
  return {
    bytes: Buffer.concat([cipher.update(plain), cipher.final()]),
    key: { encryptedSharedKey: encryptBlock(key), iv: iv.toString('base64') },
  }
}
