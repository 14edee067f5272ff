/*
 * Sends a question, the consent to the terms or a report to the service, all through one helper
 * that builds the envelope's schema and sets the timeout. The memory that comes with an answer is
 * not kept here: the caller holds it and hands it back with the next question or report.
 */
import { z } from '@shared/zodWithoutEval'
import { REQUEST_TIMEOUT_MS } from '@window/accounts/clients/requests'
import { config } from '@window/services/config'
import { callService, type HttpClient } from '@window/services/remote/http'
import { listOf, optional, text } from '@window/services/remote/replySchemas'

/** The conversation so far, which only the service can read. */
export interface ChatMemory {
  encryptedPastQueries?: string
  pastQueriesHash?: string
}

export interface ZedazevAnswer extends ChatMemory {
  /** Markdown. */
  answer?: string
  citedEntryIds: string[]
}

/**
 * The catch turns a malformed list of citations into an empty one, so that it does not cost the
 * answer.
 */
const answer = z.object({
  answer: optional(text),
  citedEntryIds: listOf(text).catch([]),
  encryptedPastQueries: optional(text),
  pastQueriesHash: optional(text),
})

/** A refusal rejects, and `refusalOf` gives its reason. */
function call<Reply>(client: HttpClient, path: string, data: z.ZodType<Reply>, body: object) {
  const reply = z.object({ status: z.literal('ok'), data })
  const options = { client, body, timeout: REQUEST_TIMEOUT_MS }
  return callService(config.zedazevBaseUrl + path, reply, options)
}

export async function askZedazev(
  client: HttpClient,
  agent: string,
  syncDriveId: string,
  query: string,
  { encryptedPastQueries: pastQueries, pastQueriesHash }: ChatMemory,
): Promise<ZedazevAnswer> {
  // Both halves go or neither does. A hash without its queries, or an empty string in either,
  // sends the question as if the conversation began with it.
  const memory = pastQueries && pastQueriesHash ? { pastQueries, pastQueriesHash } : {}
  const timezone = Intl.DateTimeFormat().resolvedOptions().timeZone
  const body = { syncDriveId, query, agent, ...memory, timezone }
  const { data } = await call(client, '/gpt/ask', answer.nullish(), body)
  // An accepted reply may lack its data. The empty list spares callers a check before they read
  // the citations.
  return data ?? { citedEntryIds: [] }
}

export async function agreeZedazevTerms(client: HttpClient, syncDriveId: string): Promise<void> {
  await call(client, '/gpt/agree', z.unknown().optional(), { syncDriveId })
}

export async function reportZedazevReply(
  client: HttpClient,
  syncDriveId: string,
  memory: ChatMemory,
): Promise<void> {
  await call(client, '/gpt/report', z.unknown().optional(), { syncDriveId, ...memory })
}
