export const MIN_PASSCODE_LENGTH = 4

const SCHEME = 'pbkdf2-sha256'
const ITERATIONS = 600_000

const toBase64 = (bytes: Uint8Array) => btoa(String.fromCharCode(...bytes))
const encode = (text: string) => new TextEncoder().encode(text)

/**
 * Salted and slow, because a passcode is short and often used elsewhere too. The text names its
 * own parameters, so that the cost can rise without locking anyone out.
 */
export async function passcodeDigest(
  passcode: string,
  salt = toBase64(crypto.getRandomValues(new Uint8Array(16))),
  iterations = ITERATIONS,
): Promise<string> {
  const key = await crypto.subtle.importKey('raw', encode(passcode), 'PBKDF2', false, [
    'deriveBits',
  ])
  const parameters = { name: 'PBKDF2', hash: 'SHA-256', salt: encode(salt), iterations }
  const hash = new Uint8Array(await crypto.subtle.deriveBits(parameters, key, 256))
  return [SCHEME, iterations, salt, toBase64(hash)].join('$')
}

export async function matchesPasscode(passcode: string, digest: string | null): Promise<boolean> {
  const [scheme, iterations, salt] = digest?.split('$') ?? []
  if (scheme !== SCHEME || !(Number(iterations) >= 1)) return false
  return (await passcodeDigest(passcode, salt, Number(iterations))) === digest
}
