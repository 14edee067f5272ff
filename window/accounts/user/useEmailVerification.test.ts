/*
 * Presses the button until it disables itself, with the first check and the first resend made to
 * fail, and compares the labels along the way.
 */
import { expect, test, vi } from 'vitest'
import { useEmailVerification } from './useEmailVerification'

const service = vi.hoisted(() => ({ reloadCurrentUser: vi.fn(), sendEmailVerification: vi.fn() }))
vi.mock('../accountService', () => ({ accountService: service }))

test('five checks lead to one resend; a failure is shown, not counted, and can be retried', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  service.reloadCurrentUser.mockRejectedValueOnce(new Error('offline'))
  service.sendEmailVerification.mockRejectedValueOnce(new Error('refused'))
  const onFailure = vi.fn()
  const { label, disabled, press } = useEmailVerification(onFailure)

  const labels = []
  // The limit of ten keeps a button that never disables itself from looping forever.
  while (!disabled.value && labels.length < 10) {
    await press()
    labels.push(label.value)
  }

  // Press 1 fails, 2 to 5 count up to 4, 6 makes 5, 7 fails to send, 8 sends.
  expect(labels).toEqual([
    "I've already verified",
    ...[1, 2, 3, 4].map((checks) => `I've already verified (${checks})`),
    'Send verification e-mail again',
    'Send verification e-mail again',
    'Sent',
  ])
  expect(onFailure).toHaveBeenCalledTimes(2)
})
