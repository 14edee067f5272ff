/*
 * Checks the chat address as a whole string, with the remote service replaced but the reply still
 * parsed by the real schema.
 */
import type { z } from '@shared/zodWithoutEval'
import { expect, test, vi } from 'vitest'
import { fetchChatAddress } from './chatAddress'

/**
 * Mock factories are moved above the imports, so the function they use has to be hoisted as well.
 */
const callService = vi.hoisted(() => vi.fn())
vi.mock('@window/services/remote/http', () => ({
  callService: async (_: string, schema: z.ZodType) => schema.parse(await callService()),
}))

const BOX = 'Vd8xNq2sLm5tPw9cBz4J'

// One day after the epoch is 86,400,000 milliseconds; a missing expiry becomes 0. The '&' in the
// token must come out as %26, or it would split the query.
test.each([
  ['1970-01-02T00:00:00Z', 86_400_000],
  [undefined, 0],
])('a token that expires at %s goes into the address', async (expiresAt, milliseconds) => {
  callService.mockResolvedValue({ status: 'ok', data: { jwt: 'a&b', expiresAt } })
  expect(await fetchChatAddress()).toBe(
    `https://help.rideva.invalid/chat/${BOX}?zoroz_contact_session_jwt_${BOX}=a%26b` +
      `&zoroz_contact_session_jwt_expires_at_${BOX}=${milliseconds}&localeButtonOffset=32`,
  )
})

// The mocked call itself resolves, so the rejection has to come from reading the reply.
test('a refusal gives no address', async () => {
  callService.mockResolvedValue({ status: 'unauthorized' })
  await expect(fetchChatAddress()).rejects.toThrow()
})
