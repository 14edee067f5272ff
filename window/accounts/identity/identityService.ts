import { config } from '@window/services/config'
import type { Auth, User } from 'firebase/auth'

export const isIdentityConfigured = config.firebase.apiKey !== ''

let auth: Auth | undefined

/** The identity SDK, which an unconfigured application never loads. */
export async function loadIdentity() {
  if (!isIdentityConfigured) throw new Error('The identity service is not configured')
  const sdk = await import('../firebase/auth')
  auth = sdk.auth
  return sdk
}

export function currentUser(): User | null {
  return auth?.currentUser ?? null
}

export function signedInUser(): User {
  const user = currentUser()
  if (!user) throw new Error('Nobody is signed in')
  return user
}

/** The SDK's errors can carry the request, so only their message is fit for a log. */
export function logRefusal(error: unknown): false {
  console.error('Account service:', error instanceof Error ? error.message : error)
  return false
}
