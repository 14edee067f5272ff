import { concat, fromBase64, fromPem, randomBytes, toBase64, utf8 } from './bytes'
import { unwrapPrivateKey } from './pkcs8'

export const RSA_OAEP = { name: 'RSA-OAEP', hash: 'SHA-256' } as const

/** Two SHA-256 digests and two bytes of every block are padding. */
const OAEP_OVERHEAD = 66

export interface DriveKeys {
  /** SPKI PEM. */
  publicKey: string
  /** Encrypted PKCS#8 PEM. */
  encryptedPrivateKey: string
}

export interface EncryptedFile {
  bytes: ArrayBuffer
  encryptedSharedKey: string
  iv: string
}

export const randomTestText = () => Math.random().toString(36).slice(2).padEnd(8, '0')

const BLOCKS_AT_ONCE = 16

/**
 * The browser converts a block while the page waits, and a long text has thousands. Between them the
 * page must be able to answer.
 */
async function convertBlocks<Block, Result>(
  blocks: Block[],
  convert: (block: Block) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = []
  for (let start = 0; start < blocks.length; start += BLOCKS_AT_ONCE) {
    if (start > 0) await new Promise((resolve) => setTimeout(resolve))
    const next = blocks.slice(start, start + BLOCKS_AT_ONCE)
    results.push(...(await Promise.all(next.map(convert))))
  }
  return results
}

/** The opened keys of an end-to-end encrypted drive. */
export class DriveCipher {
  private constructor(
    private readonly publicKey: CryptoKey,
    private readonly privateKey: CryptoKey,
  ) {}

  /**
   * Rejects unless the passphrase opens the private key and the two keys are a pair: the keys come
   * from the server, which must not be able to have entries encrypted for a key of its own.
   */
  static async open(keys: DriveKeys, passphrase: string, testText = randomTestText()) {
    const pkcs8 = await unwrapPrivateKey(keys.encryptedPrivateKey, passphrase)
    const cipher = new DriveCipher(
      await crypto.subtle.importKey('spki', fromPem(keys.publicKey), RSA_OAEP, false, ['encrypt']),
      await crypto.subtle.importKey('pkcs8', pkcs8, RSA_OAEP, false, ['decrypt']),
    )
    const echo = await cipher.decryptText(await cipher.encryptText(testText))
    if (echo !== testText) throw new Error('The keys are not a pair')
    return cipher
  }

  /** One line of base64 for each RSA block of the text's UTF-8 bytes. */
  async encryptText(text: string): Promise<string> {
    const bytes = utf8(text)
    const size = (this.publicKey.algorithm as RsaKeyAlgorithm).modulusLength / 8 - OAEP_OVERHEAD
    const blocks = Array.from({ length: Math.ceil(bytes.length / size) }, (_, index) =>
      bytes.subarray(index * size, (index + 1) * size),
    )
    return (await convertBlocks(blocks, (block) => this.encryptBlock(block))).join('\n')
  }

  async decryptText(lines: string): Promise<string> {
    const blocks = await convertBlocks(lines.match(/\S+/g) ?? [], async (line) => {
      return new Uint8Array(
        await crypto.subtle.decrypt(RSA_OAEP, this.privateKey, fromBase64(line)),
      )
    })
    // Joined first, since a block may end in the middle of a character.
    return new TextDecoder('utf-8', { ignoreBOM: true }).decode(concat(blocks))
  }

  /** AES-128-CBC under a key of the file's own, which only the drive's private key unwraps. */
  async encryptFile(plain: ArrayBuffer): Promise<EncryptedFile> {
    const secret = randomBytes(16)
    const iv = randomBytes(16)
    const key = await crypto.subtle.importKey('raw', secret, 'AES-CBC', false, ['encrypt'])
    return {
      bytes: await crypto.subtle.encrypt({ name: 'AES-CBC', iv }, key, plain),
      encryptedSharedKey: await this.encryptBlock(secret),
      iv: toBase64(iv),
    }
  }

  private async encryptBlock(block: BufferSource): Promise<string> {
    return toBase64(await crypto.subtle.encrypt(RSA_OAEP, this.publicKey, block))
  }
}
