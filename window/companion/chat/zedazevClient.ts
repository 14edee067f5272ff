/*
 * Asks the chat service questions, and passes on the user's agreement to its terms and reports
 * about its replies. The client keeps no state: each answer brings a new `ChatMemory`, which the
 * caller hands in with the next question so that the conversation continues. All requests go
 * through `post`, and replies are read field by field as unknown data.
 */
import { expectOk, REQUEST_TIMEOUT_MS } from '@window/accounts/clients/requests'
import { config } from '@window/services/config'
import type { HttpClient, ServiceReply } from '@window/services/http'
import { fieldsOf, listOf, textOf } from '../core/checks'

/** The conversation so far, which only the service can read. */
export interface ChatMemory {
  /**
   * Comes back with each answer and is sent with the next question as `pastQueries`.
   */
  encryptedPastQueries?: string
  pastQueriesHash?: string
}

export interface ZedazevAnswer extends ChatMemory {
  /** Markdown. */
  answer?: string
  citedEntryIds: string[]
}

/** A refusal rejects, and `refusalOf` gives its reason. */
async function post(client: HttpClient, path: string, body: object): Promise<unknown> {
  const options = { timeout: REQUEST_TIMEOUT_MS }
  const reply = await client.post<ServiceReply<unknown>>(
    config.zedazevBaseUrl + path,
    body,
    options,
  )
  return expectOk(reply).data
}

export async function askZedazev(
  client: HttpClient,
  agent: string,
  syncDriveId: string,
  query: string,
  { encryptedPastQueries: pastQueries, pastQueriesHash }: ChatMemory,
): Promise<ZedazevAnswer> {
  // The two belong together; if either is missing, neither is sent and the question goes out
  // without a past.
  const memory = pastQueries && pastQueriesHash ? { pastQueries, pastQueriesHash } : {}
  const timezone = Intl.DateTimeFormat().resolvedOptions().timeZone
  const data = fieldsOf(
    await post(client, '/gpt/ask', { syncDriveId, query, agent, ...memory, timezone }),
  )
  // An entry id that yields no text is left out, since `flatMap` drops the empty list.
  return {
    answer: textOf(data.answer),
    citedEntryIds: listOf(data.citedEntryIds).flatMap((id) => textOf(id) || []),
    encryptedPastQueries: textOf(data.encryptedPastQueries),
    pastQueriesHash: textOf(data.pastQueriesHash),
  }
}

export async function agreeZedazevTerms(client: HttpClient, syncDriveId: string): Promise<void> {
  // The reply's data is of no interest; a refusal still rejects.
  await post(client, '/gpt/agree', { syncDriveId })
}

export async function reportZedazevReply(
  client: HttpClient,
  syncDriveId: string,
  memory: ChatMemory,
): Promise<void> {
  // Here the memory keeps its own field names, unlike in a question.
  await post(client, '/gpt/report', { syncDriveId, ...memory })
}
