/*
 * Makes RSA pairs with Node's crypto, the private key locked with `PASSPHRASE`, and reads what was
 * encrypted for them, independently of the window's own key code.
 */
import { createPrivateKey, generateKeyPairSync, privateDecrypt } from 'node:crypto'

export const PASSPHRASE = 'sésame ouvre-toi'

/** Smaller than a drive's own, to be quick. */
export function opensslKeys(cipher = 'aes-256-cbc') {
  const { publicKey, privateKey } = generateKeyPairSync('rsa', {
    modulusLength: 2048,
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem', cipher, passphrase: PASSPHRASE },
  })
  return { publicKey, encryptedPrivateKey: privateKey }
}

/** Decrypts texts of one block. */
export function opensslReader({ encryptedPrivateKey }: ReturnType<typeof opensslKeys>) {
  // One block holds at most 190 bytes: 256 of the key less 66 for OAEP.
  const key = createPrivateKey({ key: encryptedPrivateKey, passphrase: PASSPHRASE })
  return (text: string) =>
    String(privateDecrypt({ key, oaepHash: 'sha256' }, Buffer.from(text, 'base64')))
}
