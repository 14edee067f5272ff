/*
 * Covers when the passcode form may be submitted, and that a failed write leaves the store
 * unchanged.
 */
import { useMainStore } from '@window/services/mainStore'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { applyPasscodeForm, isComplete } from './passcodeSetup'

// Every call to the host fails, so whatever is saved through it rejects.
vi.mock('@window/services/host/bridge', () => ({
  bridge: { invoke: () => Promise.reject(new Error('The disk is full')) },
}))

// A trailing space counts: 'abc ' has four characters and passes where 'abc' fails. Letter case
// must match, changing needs the current passcode, and removing needs nothing else.
test.each([
  ['add', '', 'abc ', 'abc ', true],
  ['add', '', 'abc', 'abc', false],
  ['add', '', 'abcd', 'abcD', false],
  ['change', '', 'abcd', 'abcd', false],
  ['remove', 'x', '', '', true],
  ['remove', '', '', '', false],
] as const)('%s with %j, %j and %j is complete: %s', (mode, current, next, confirmation, ok) => {
  expect(isComplete({ mode, current, next, confirmation })).toBe(ok)
})

// Both saves must pass the host's error on, and the store must not show the new values '1234' and
// 5 afterwards.
test('a passcode or a lock timeout that could not be stored does not count as set', async () => {
  setActivePinia(createPinia())
  const store = useMainStore()
  const form = { mode: 'add', current: '', next: '1234', confirmation: '1234' } as const
  await expect(applyPasscodeForm(form)).rejects.toThrow('disk')
  await expect(store.saveTimeout(5)).rejects.toThrow('disk')
  expect(store).toMatchObject({ passcode: null, timeout: -1 })
})
