// Each call rejects when it is refused. The session begins in the listener of the sign-in state.
import { config } from '@window/services/config'
import type { MessageKey } from '@window/services/i18n'
import { serviceProblem } from '@window/services/remote/serviceProblem'
import { loadIdentity, logRefusal } from './identityService'

const FAILURES: Record<string, MessageKey> = {
  'auth/invalid-credential': 'signInDialog.emailPasswordIncorrect',
  'auth/wrong-password': 'signInDialog.emailPasswordIncorrect',
  'auth/user-not-found': 'signInDialog.emailPasswordIncorrect',
  'auth/email-already-in-use': 'signInDialog.alreadyAccountSignIn',
  'auth/invalid-email': 'validation.invalidEmail',
}

export function signInFailure(error: unknown): MessageKey {
  logRefusal(error)
  return FAILURES[(error as { code?: string }).code ?? ''] ?? serviceProblem(config.firebase.apiKey)
}

export async function signInWithEmail(email: string, password: string): Promise<void> {
  const sdk = await loadIdentity()
  await sdk.signInWithEmailAndPassword(sdk.auth, email, password)
}

/** The account stands even if its mail is not sent: the verification dialog can send another. */
export async function createAccount(email: string, password: string): Promise<void> {
  const sdk = await loadIdentity()
  const { user } = await sdk.createUserWithEmailAndPassword(sdk.auth, email, password)
  await sdk.sendEmailVerification(user).catch(logRefusal)
}

export async function sendPasswordReset(email: string): Promise<void> {
  const sdk = await loadIdentity()
  await sdk.sendPasswordResetEmail(sdk.auth, email)
}
