/*
 * Checks that both ways of calling as a user, callAsUser and callerFor, fail with kind "timeout"
 * when the service never answers. Account, texts and configuration are mocked.
 */
import { anyRecord } from '@window/services/remote/replySchemas'
import { expect, test, vi } from 'vitest'
import { callAsUser, callerFor } from './functionsClient'

vi.mock('@window/accounts/accountService', () => ({
  accountService: { currentUser: { uid: 'ada', getIdToken: async () => 'token' } },
}))
vi.mock('@window/services/i18n', () => ({ t: String }))
vi.mock('@window/services/config', () => ({
  config: { zuzoFunctionsBaseUrl: 'https://service.test' },
  isConfigured: () => false,
}))

test('a call that is never answered comes to an end', async () => {
  const limit = new AbortController()
  // Every timeout gets this one signal, so the test decides when time is up.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal)
  vi.stubGlobal(
    'fetch',
    (_: URL, { signal }: RequestInit) =>
      new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
  )
  const call = await callerFor('ada')
  const calls = [callAsUser('/get', anyRecord), call('/update', anyRecord, {})]
  // Each call has steps to await before it asks for its time limit; aborting earlier could go
  // unheard by the fake fetch.
  await vi.waitFor(() => expect(AbortSignal.timeout).toHaveBeenCalledTimes(2))
  limit.abort(new DOMException('', 'TimeoutError'))
  for (const ended of calls) await expect(ended).rejects.toMatchObject({ kind: 'timeout' })
})
