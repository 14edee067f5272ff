// EncryptedPrivateKeyInfo under PBES2 (RFC 5958, RFC 8018), which Web Crypto does not offer.
import {
  fromBER,
  Integer,
  Null,
  ObjectIdentifier,
  OctetString,
  Sequence,
  type BaseBlock,
} from 'asn1js'
import { fromPem, randomBytes, toPem, utf8, type Bytes } from './bytes'

/**
 * Applies to newly wrapped keys only. `unwrapPrivateKey` reads the count from the key itself, so
 * older keys still open after a change here, as long as their count is within `MOST_ITERATIONS`.
 */
const ITERATIONS = 64_000
/** Nothing else is decrypted meanwhile, and nothing stops it: a made-up number could take hours. */
const MOST_ITERATIONS = 2_000_000

const PBES2 = '1.2.840.113549.1.5.13'
const PBKDF2 = '1.2.840.113549.1.5.12'
const HMAC_SHA256 = '1.2.840.113549.2.9'
const AES256_CBC = '2.16.840.1.101.3.4.1.42'

/**
 * Also the list of what is accepted: an identifier that is not here yields undefined, and
 * `unwrapPrivateKey` then refuses the key.
 */
const HASHES: Record<string, string> = {
  '1.2.840.113549.2.7': 'SHA-1',
  [HMAC_SHA256]: 'SHA-256',
  '1.2.840.113549.2.10': 'SHA-384',
  '1.2.840.113549.2.11': 'SHA-512',
}
/**
 * In bits, as Web Crypto counts them.
 */
const KEY_LENGTHS: Record<string, number> = { '2.16.840.1.101.3.4.1.2': 128, [AES256_CBC]: 256 }

interface Derivation {
  salt: Bytes | ArrayBuffer
  iterations: number
  hash: string
  length: number
}

/**
 * Everything but `length` is spread into the PBKDF2 parameters, so the fields of `Derivation` must
 * keep the names that Web Crypto expects. `length` belongs to the AES key.
 */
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

const sequence = (...value: BaseBlock[]) => new Sequence({ value })
const octets = (valueHex: Bytes | ArrayBuffer) => new OctetString({ valueHex })
const algorithm = (id: string, parameters: BaseBlock) =>
  sequence(new ObjectIdentifier({ value: id }), parameters)

/** The PEM text of a plain PKCS#8 key under a passphrase. */
export async function wrapPrivateKey(pkcs8: ArrayBuffer, passphrase: string): Promise<string> {
  const salt = randomBytes(16)
  const iv = randomBytes(16)
  // The hash and length must agree with the `HMAC_SHA256` and `AES256_CBC` identifiers written
  // below, since whoever opens the key derives it from those alone.
  const derivation = { salt, iterations: ITERATIONS, hash: 'SHA-256', length: 256 }
  const key = await deriveKey(passphrase, derivation)
  const cipherText = await crypto.subtle.encrypt({ name: 'AES-CBC', iv }, key, pkcs8)

  const kdf = sequence(
    octets(salt),
    new Integer({ value: ITERATIONS }),
    algorithm(HMAC_SHA256, new Null()),
  )
  const scheme = sequence(algorithm(PBKDF2, kdf), algorithm(AES256_CBC, octets(iv)))
  const info = sequence(algorithm(PBES2, scheme), octets(cipherText))
  return toPem('ENCRYPTED PRIVATE KEY', info.toBER())
}

/**
 * A member that is absent arrives as undefined and fails like one of the wrong type, so callers
 * can destructure without checking first.
 */
function checked<T extends BaseBlock>(block: BaseBlock | undefined, type: new () => T): T {
  if (block instanceof type) return block
  throw new Error('The key is damaged')
}

const membersOf = (block: BaseBlock | undefined) => checked(block, Sequence).valueBlock.value
const octetsOf = (block: BaseBlock | undefined) => checked(block, OctetString).getValue()

function algorithmOf(block: BaseBlock | undefined) {
  const [id, parameters] = membersOf(block)
  return { id: checked(id, ObjectIdentifier).getValue(), parameters }
}

/** Rejects when the passphrase is wrong, or the text damaged or of another scheme. */
export async function unwrapPrivateKey(pem: string, passphrase: string): Promise<ArrayBuffer> {
  const [protection, cipherText] = membersOf(fromBER(fromPem(pem)).result)
  const scheme = algorithmOf(protection)
  const [kdf, cipher] = membersOf(scheme.parameters).map(algorithmOf)
  // The key length and the hash may each be left out, so the hash is found by its type, not its
  // place: both [salt, 2048, hash] and [salt, 2048, 32, hash] work.
  const [salt, iterations, ...optional] = membersOf(kdf?.parameters)
  const namedHash = optional.find((block) => block instanceof Sequence)
  // The standard's default is SHA-1 when no hash is named. A named but unknown one must not fall
  // back to it, as the wrong key would be derived.
  const hash = namedHash ? HASHES[algorithmOf(namedHash).id] : 'SHA-1'
  const length = cipher && KEY_LENGTHS[cipher.id]
  if (scheme.id !== PBES2 || kdf?.id !== PBKDF2 || !hash || !length) {
    throw new Error('The key is protected by an unsupported scheme')
  }
  const rounds = Number(checked(iterations, Integer).toBigInt())
  if (rounds > MOST_ITERATIONS) throw new Error('The key would take too long to open')
  const key = await deriveKey(passphrase, {
    salt: octetsOf(salt),
    iterations: rounds,
    hash,
    length,
  })
  const iv = octetsOf(cipher.parameters)
  // Rejects on invalid padding, which is how most wrong passphrases show.
  const pkcs8 = await crypto.subtle.decrypt({ name: 'AES-CBC', iv }, key, octetsOf(cipherText))
  // One wrong passphrase in 256 leaves a padding that looks right.
  checked(fromBER(pkcs8).result, Sequence)
  return pkcs8
}
