// The functions service's records of the journals that a user has linked.
import { z } from '@shared/zodWithoutEval'
import type { HttpClient } from '@window/services/remote/http'
import { flag, line, listOf, number, optional } from '@window/services/remote/replySchemas'
import { replyData, replyWith, shortList, text } from '@window/services/remote/replySchemas'
import type { CloudAccount, SelfHostedDrive } from '@window/services/sessionState'
import { FUNCTIONS_PATHS } from './paths'
import { driveKeys } from './records'
import { callFunctions, logFailure } from './requests'
import { selfHostedDrive } from './selfHosted'

const identifier = z.string().min(1)

/** The keys are read strictly: a drive must not be taken for one without encryption. */
export const cloudAccount: z.ZodType<CloudAccount> = z.object({
  id: identifier,
  linkedAccountId: identifier,
  displayName: line.catch(''),
  emailLower: optional(line),
  src: optional(z.enum(['drive', 'sync', 'self'])),
  encryption: driveKeys.nullish(),
  emailToken: optional(line),
  zapierToken: optional(line),
  emailNotification: optional(
    z.object({ hour: number, emailLower: optional(line), verified: optional(flag) }),
  ),
})

/**
 * Rejects unless the reply holds a list: an empty one would remove every linked journal. So would
 * one from which an unreadable journal is missing, which is why it is not complete.
 */
export async function listClouds(client: HttpClient) {
  const list = replyWith({ status: z.literal('ok'), data: z.array(z.unknown()) })
  const { data } = await callFunctions(client, FUNCTIONS_PATHS.listClouds, list, {})
  const clouds = shortList(cloudAccount).parse(data)
  return { clouds, isComplete: clouds.length === data.length }
}

export async function findLinkedAccount(client: HttpClient, id: string | undefined) {
  if (!id) return undefined
  const path = FUNCTIONS_PATHS.listLinkedAccounts
  const accounts = await callFunctions(client, path, replyData(listOf(cloudAccount)), {})
  return accounts.find((account) => account.id === id)
}

/** A fresh access token for a Google Drive journal. */
export async function fetchDriveAccessToken(
  client: HttpClient,
  linkedAccountId: string,
  signal?: AbortSignal,
): Promise<string> {
  const { accessToken } = await callFunctions(
    client,
    FUNCTIONS_PATHS.refreshDriveToken,
    replyWith({ accessToken: identifier }),
    { linkedAccountId },
    signal,
  )
  return accessToken
}

async function saveSelfHostedDrive(client: HttpClient, path: string, body: object) {
  const reply = replyWith({ linkedAccount: optional(z.object({ id: identifier })) })
  const { linkedAccount } = await callFunctions(client, path, reply, body)
  return findLinkedAccount(client, linkedAccount?.id)
}

/** Tries the address and the token on the server itself first, and rejects when they fail. */
export async function linkSelfHostedDrive(
  client: HttpClient,
  drive: SelfHostedDrive,
  displayName: string,
): Promise<CloudAccount | undefined> {
  await selfHostedDrive(drive).profile()
  return saveSelfHostedDrive(client, FUNCTIONS_PATHS.linkSelfHosted, { ...drive, displayName })
}

/** A null keeps the token or the name. */
export function updateSelfHostedDrive(
  client: HttpClient,
  linkedAccountId: string,
  newApiToken: string | null,
  newDisplayName: string | null,
): Promise<CloudAccount | undefined> {
  const body = { linkedAccountId, newApiToken, newDisplayName }
  return saveSelfHostedDrive(client, FUNCTIONS_PATHS.updateSelfHosted, body)
}

export async function fetchSelfHostedDrive(
  client: HttpClient,
  linkedAccountId: string,
  signal?: AbortSignal,
): Promise<SelfHostedDrive> {
  const access = z.object({ url: z.string(), syncDriveId: text, apiToken: text })
  const { linkedAccount } = await callFunctions(
    client,
    FUNCTIONS_PATHS.getSelfHosted,
    replyWith({ linkedAccount: access }),
    { linkedAccountId },
    signal,
  )
  return linkedAccount
}

/** Nothing when the record is absent or cannot be read. */
export function getSelfHostedDrive(client: HttpClient, linkedAccountId: string) {
  return fetchSelfHostedDrive(client, linkedAccountId).catch(logFailure)
}
