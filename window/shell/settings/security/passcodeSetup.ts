/*
 * Tells whether a passcode form can be sent, and carries it out against the main store. The form's
 * mode steers both functions: adding needs no current passcode, removing no new one. The length
 * and the confirmation are checked by isComplete alone, so it has to hold before applyPasscodeForm
 * is called.
 */
import { SecurityResult } from '@shared/settings'
import { useMainStore } from '@window/services/mainStore'
import {
  matchesPasscode,
  MIN_PASSCODE_LENGTH,
  passcodeDigest,
} from '@window/shell/lock/passcodeDigest'

export interface PasscodeForm {
  mode: 'add' | 'change' | 'remove'
  current: string
  next: string
  confirmation: string
}

export function isComplete({ mode, current, next, confirmation }: PasscodeForm): boolean {
  const hasCurrent = mode === 'add' || current !== ''
  const hasNext = mode === 'remove' || (next.length >= MIN_PASSCODE_LENGTH && next === confirmation)
  return hasCurrent && hasNext
}

export async function applyPasscodeForm({
  mode,
  current,
  next,
}: PasscodeForm): Promise<SecurityResult> {
  const store = useMainStore()
  // Checked before any write, so that a wrong current passcode leaves the store unchanged.
  if (mode !== 'add' && !(await matchesPasscode(current, store.passcode))) {
    return SecurityResult.UNLOCK_FAIL
  }
  if (mode === 'remove') {
    await store.savePasscode(null)
    await store.saveTimeout(null)
    return SecurityResult.PASSCODE_REMOVE_SUCCESS
  }
  await store.savePasscode(await passcodeDigest(next))
  return mode === 'add'
    ? SecurityResult.PASSCODE_ADD_SUCCESS
    : SecurityResult.PASSCODE_CHANGE_SUCCESS
}
