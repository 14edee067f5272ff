/*
 * Runs the link lookup against two canned answers, the first with a plain http link, to check
 * refusal, repetition and caching.
 */
import { expect, test, vi } from 'vitest'
import { fetchExternalChatLinks } from './externalChatLinks'

vi.mock('@window/services/config', () => ({ config: {} }))

test('a list with an insecure link is refused and asked for again; a good one is kept', async () => {
  const list = (other: string) =>
    Response.json({ status: 'ok', data: { chat: 'https://chat.example/', other } })
  const fetch = vi.spyOn(globalThis, 'fetch')
  fetch.mockResolvedValueOnce(list('http://other.example/'))
  fetch.mockResolvedValueOnce(list('https://other.example/'))
  const link = (service: string) => fetchExternalChatLinks(service, 'https://list.example')

  await expect(link('chat')).rejects.toThrow('external_chat_invalid_url')
  expect(await link('chat')).toBe('https://chat.example/')
  // An inherited property name of plain objects must not pass for a listed service.
  await expect(link('constructor')).rejects.toThrow('external_chat_service_not_found')
  // The refused list and its successor; the last two lookups share the kept one.
  expect(fetch).toHaveBeenCalledTimes(2)
})
