/*
 * Looks up a chat service's link in a list fetched from an address and kept in memory for a day.
 * Callers share one request for each address, and a list is accepted only whole, so a single bad
 * link fails every lookup in it. Failures surface as errors with fixed external_chat codes.
 */
import { z } from '@shared/zodWithoutEval'
import { config } from '@window/services/config'
import { callService, HttpClient, HttpError } from '@window/services/remote/http'
import { textOf } from '../../core/checks'

const KEPT_MS = 24 * 60 * 60 * 1000

const client = new HttpClient({ timeout: 15_000 })
const cache = new Map<string, { links: Promise<Map<string, string>>; expiry: number }>()

function secureLink(value: unknown): string {
  const url = URL.parse(textOf(value) ?? '')
  // Only https passes, and without a user name or password in the address; text that cannot be
  // parsed fails here too, as null.
  if (url?.protocol !== 'https:' || url.username || url.password) {
    throw new Error('external_chat_invalid_url')
  }
  return url.href
}

const linkList = z.object({ status: z.literal('ok'), data: z.record(z.string(), z.unknown()) })

async function requestLinks(address: string) {
  const list = await callService(address, linkList, { client, body: {} }).catch(
    (cause: unknown) => {
      const isAnswer = cause instanceof HttpError && cause.kind === 'unreadable'
      throw new Error(`external_chat_${isAnswer ? 'invalid_response' : 'unavailable'}`, { cause })
    },
  )
  return new Map(Object.entries(list.data).map(([key, link]) => [key, secureLink(link)]))
}

function linksAt(address: string) {
  const kept = cache.get(address)
  if (kept && Date.now() < kept.expiry) return kept.links
  // The endless expiry lets calls made during the request join it; the day counts from the answer.
  const entry = { links: requestLinks(address), expiry: Infinity }
  cache.set(address, entry)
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
