/*
 * Looks up a chat service's link in a list that is fetched once per address and kept for a day.
 * The cache holds the promise rather than its result, so callers that come during a request share
 * it. Failures reject with an error whose message is a fixed code.
 */
import { config } from '@window/services/config'
import { HttpClient } from '@window/services/http'
import { fieldsOf, isPlainObject, textOf } from '../core/checks'

const KEPT_MS = 24 * 60 * 60 * 1000

const client = new HttpClient({ timeout: 15_000 })
const cache = new Map<string, { links: Promise<Map<string, string>>; expiry: number }>()

function secureLink(value: unknown): string {
  const url = URL.parse(textOf(value) ?? '')
  // An address that cannot be parsed gives `null`, whose missing protocol fails the first
  // comparison too.
  if (url?.protocol !== 'https:' || url.username || url.password) {
    throw new Error('external_chat_invalid_url')
  }
  return url.href
}

async function requestLinks(address: string) {
  const reply = await client.post(address, {}).catch((cause: unknown) => {
    throw new Error('external_chat_unavailable', { cause })
  })
  const { status, data } = fieldsOf(reply)
  if (status !== 'ok' || !isPlainObject(data)) throw new Error('external_chat_invalid_response')
  // One unacceptable link throws and so rejects the whole list, including the links of other
  // services.
  return new Map(Object.entries(data).map(([key, link]) => [key, secureLink(link)]))
}

function linksAt(address: string) {
  const kept = cache.get(address)
  if (kept && Date.now() < kept.expiry) return kept.links
  // The entry cannot expire while its request is under way; the day starts with the answer.
  const entry = { links: requestLinks(address), expiry: Infinity }
  cache.set(address, entry)
  // A failed request is removed, so the next call asks again instead of getting the old rejection.
  entry.links.then(
    () => (entry.expiry = Date.now() + KEPT_MS),
    () => cache.delete(address),
  )
  return entry.links
}

/** The address at which the companion can be reached in another chat service. */
export async function fetchExternalChatLinks(
  service: string,
  listAddress = `${config.functionsBaseUrl}/externalChat/_list`,
): Promise<string> {
  const link = (await linksAt(listAddress)).get(service)
  if (!link) throw new Error('external_chat_service_not_found')
  return link
}
