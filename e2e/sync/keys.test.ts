// Node's crypto module is OpenSSL, and shares no code with the window's key functions.
import { createPrivateKey, createPublicKey, privateDecrypt, publicEncrypt } from 'node:crypto'
import { DriveCipher } from '@window/accounts/keys/driveCipher'
import { changeDrivePassphrase, createDriveKeys } from '@window/accounts/keys/driveKeys'
import { verifyDrivePassphrase } from '@window/accounts/keys/driveKeys'
import { unwrapPrivateKey, wrapPrivateKey } from '@window/accounts/keys/pkcs8'
import { expect, test } from 'vitest'
import { opensslKeys, PASSPHRASE } from './opensslKeys'

test('OpenSSL opens a key made here, and the texts encrypted with it', async () => {
  const keys = await createDriveKeys(PASSPHRASE)
  if (!keys) throw new Error('No keys')
  // OpenSSL has to find salt, rounds and cipher in the PEM itself, since nothing but the
  // passphrase is passed beside it.
  const key = createPrivateKey({ key: keys.encryptedPrivateKey, passphrase: PASSPHRASE })
  expect(key.asymmetricKeyDetails?.modulusLength).toBe(4096)
  expect(createPublicKey(key).export({ type: 'spki', format: 'pem' })).toBe(keys.publicKey)
  const der = Buffer.from(keys.encryptedPrivateKey.replace(/-----.*-----/g, ''), 'base64')
  // In DER, `0410` opens a string of 16 bytes, the 32 hex digits of the salt. `0203` opens an
  // integer of three bytes, and 0x00fa00 is 64,000; its leading zero byte keeps the number
  // positive.
  expect(der.toString('hex'), 'a 16-byte salt and 64,000 rounds').toMatch(/0410.{32}020300fa00/)

  // Three-byte characters, so that blocks end inside them.
  const text = `\uFEFF${'日記'.repeat(4000)}`
  const cipher = await DriveCipher.open(keys, PASSPHRASE)
  const lines = await cipher.encryptText(text)
  // The decrypted blocks stay buffers until they are joined, because decoding each alone would
  // spoil a character that is split between two.
  const blocks = lines
    .split('\n')
    .map((line) => privateDecrypt({ key, oaepHash: 'sha256' }, Buffer.from(line, 'base64')))
  // A 4096-bit block of 512 bytes loses 66 to OAEP with SHA-256, which leaves 446. The text has 3
  // + 8000 × 3 = 24,003 bytes, so 53 blocks are full and a 54th takes the rest.
  expect([blocks.length, Buffer.concat(blocks).toString()]).toEqual([54, text])
  // The leading U+FEFF must survive as well, though a `TextDecoder` drops it by default.
  expect(await cipher.decryptText(lines)).toBe(text)
})

test.each(['aes-256-cbc', 'aes-128-cbc'])('a key of OpenSSL under %s opens here', async (name) => {
  const keys = opensslKeys(name)
  // This key has 2048 bits, so a block is 256 bytes rather than 512, and decryption cannot count
  // on one size. The line break after the block must do no harm.
  const block = publicEncrypt({ key: keys.publicKey, oaepHash: 'sha256' }, Buffer.from('Hello'))
  const cipher = await DriveCipher.open(keys, PASSPHRASE)
  expect(await cipher.decryptText(`${block.toString('base64')}\n`)).toBe('Hello')
})

test('only the right passphrase verifies, and only for a whole and matching pair', async () => {
  const { publicKey, encryptedPrivateKey: key } = opensslKeys()
  // Each call of `opensslKeys` makes a new pair, so the third case joins a sound private key to a
  // foreign public one. A failure has to resolve to false, as one rejection would fail the whole
  // `Promise.all`.
  const results = await Promise.all([
    verifyDrivePassphrase(publicKey, key, PASSPHRASE),
    verifyDrivePassphrase(publicKey, key, 'another'),
    verifyDrivePassphrase(opensslKeys().publicKey, key, PASSPHRASE),
    verifyDrivePassphrase(publicKey, key.slice(0, 400), PASSPHRASE),
    verifyDrivePassphrase('', '', ''),
  ])
  expect(results).toEqual([true, false, false, false, false])
})

test('what a wrong passphrase opens by chance is no key', async () => {
  // Wrapped with the right passphrase, these bytes decrypt without a padding error, so only
  // reading them as a key can fail.
  const noKey = await wrapPrivateKey(new ArrayBuffer(100), PASSPHRASE)
  await expect(unwrapPrivateKey(noKey, PASSPHRASE)).rejects.toThrow()
})

test('a key that would take long to open is refused', async () => {
  const key = await wrapPrivateKey(new ArrayBuffer(9), PASSPHRASE)
  const der = Buffer.from(key.replace(/-----.*-----/g, ''), 'base64').toString('hex')
  // 0x7fffff asks for 8,388,607 rounds. It fills the same three bytes as 64,000 did, so the
  // lengths in the DER still hold.
  const slow = Buffer.from(der.replace('020300fa00', '02037fffff'), 'hex').toString('base64')
  await expect(unwrapPrivateKey(slow, PASSPHRASE)).rejects.toThrow('too long')
})

test('a changed passphrase replaces the old one and keeps the key', async () => {
  const { publicKey, encryptedPrivateKey: key } = opensslKeys()
  expect(await changeDrivePassphrase('wrong', 'new words', publicKey, key)).toBeUndefined()
  const changed = await changeDrivePassphrase(PASSPHRASE, 'new words', publicKey, key)
  const rewrapped = changed?.encryptedPrivateKey ?? ''
  // Verifying against the old public key shows that the private key inside is still the same one.
  expect(await verifyDrivePassphrase(publicKey, rewrapped, 'new words')).toBe(true)
  expect(await verifyDrivePassphrase(publicKey, rewrapped, PASSPHRASE)).toBe(false)
})

test.each([5, 33])('a passphrase of %i characters makes no keys', async (length) => {
  expect(await createDriveKeys('x'.repeat(length))).toBeUndefined()
})
