// EncryptedPrivateKeyInfo under PBES2 (RFC 5958, RFC 8018), which Web Crypto does not offer.
import { fromPem, randomBytes, toPem, utf8, type Bytes } from './bytes'
import { contentOf, decode, encode, hexOf, integer, membersOf, numberOf } from './der'
import { objectId, sequence, Tag, type Element } from './der'

const ITERATIONS = 64_000

const PBES2 = '2a864886f70d01050d'
const PBKDF2 = '2a864886f70d01050c'
const HMAC_SHA256 = '2a864886f70d0209'
const AES256_CBC = '60864801650304012a'

const HASHES: Record<string, string> = {
  '2a864886f70d0207': 'SHA-1',
  [HMAC_SHA256]: 'SHA-256',
  '2a864886f70d020a': 'SHA-384',
  '2a864886f70d020b': 'SHA-512',
}
const KEY_LENGTHS: Record<string, number> = { '608648016503040102': 128, [AES256_CBC]: 256 }

interface Derivation {
  salt: Bytes
  iterations: number
  hash: string
  length: number
}

async function deriveKey(passphrase: string, { length, ...parameters }: Derivation) {
  const secret = await crypto.subtle.importKey('raw', utf8(passphrase), 'PBKDF2', false, [
    'deriveKey',
  ])
  return crypto.subtle.deriveKey(
    { name: 'PBKDF2', ...parameters },
    secret,
    { name: 'AES-CBC', length },
    false,
    ['encrypt', 'decrypt'],
  )
}

/** The PEM text of a plain PKCS#8 key under a passphrase. */
export async function wrapPrivateKey(pkcs8: ArrayBuffer, passphrase: string): Promise<string> {
  const salt = randomBytes(16)
  const iv = randomBytes(16)
  const derivation = { salt, iterations: ITERATIONS, hash: 'SHA-256', length: 256 }
  const key = await deriveKey(passphrase, derivation)
  const cipherText = await crypto.subtle.encrypt({ name: 'AES-CBC', iv }, key, pkcs8)

  const hash = sequence(objectId(HMAC_SHA256), encode(Tag.NULL))
  const kdf = sequence(encode(Tag.OCTETS, salt), integer(ITERATIONS), hash)
  const scheme = sequence(
    sequence(objectId(PBKDF2), kdf),
    sequence(objectId(AES256_CBC), encode(Tag.OCTETS, iv)),
  )
  const info = sequence(
    sequence(objectId(PBES2), scheme),
    encode(Tag.OCTETS, new Uint8Array(cipherText)),
  )
  return toPem('ENCRYPTED PRIVATE KEY', info)
}

function algorithmOf(element: Element | undefined) {
  const [id, parameters] = membersOf(element)
  return { id: hexOf(contentOf(id, Tag.OID)), parameters }
}

/** Rejects when the passphrase is wrong, or the text damaged or of another scheme. */
export async function unwrapPrivateKey(pem: string, passphrase: string): Promise<ArrayBuffer> {
  const [algorithm, cipherText] = membersOf(decode(fromPem(pem))[0])
  const scheme = algorithmOf(algorithm)
  const [kdf, cipher] = membersOf(scheme.parameters).map(algorithmOf)
  const [salt, iterations, ...optional] = membersOf(kdf?.parameters)
  const namedHash = optional.find((element) => element.tag === Tag.SEQUENCE)
  const hash = namedHash ? HASHES[algorithmOf(namedHash).id] : 'SHA-1'
  const length = cipher && KEY_LENGTHS[cipher.id]
  if (scheme.id !== PBES2 || kdf?.id !== PBKDF2 || !hash || !length) {
    throw new Error('The key is protected by an unsupported scheme')
  }
  const key = await deriveKey(passphrase, {
    salt: contentOf(salt, Tag.OCTETS),
    iterations: numberOf(contentOf(iterations, Tag.INTEGER)),
    hash,
    length,
  })
  const iv = contentOf(cipher.parameters, Tag.OCTETS)
  return crypto.subtle.decrypt({ name: 'AES-CBC', iv }, key, contentOf(cipherText, Tag.OCTETS))
}
