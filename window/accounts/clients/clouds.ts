// The functions service's records of the journals that a user has linked.
import type { HttpClient } from '@window/services/http'
import type { CloudAccount, SelfHostedDrive } from '@window/services/sessionState'
import { FUNCTIONS_PATHS } from './paths'
import { expectOk, logFailure, postToFunctions } from './requests'
import { selfHostedDrive } from './selfHosted'

/** Rejects unless the reply holds a list: an empty one would remove every linked journal. */
export async function listClouds(client: HttpClient): Promise<CloudAccount[]> {
  const reply = await postToFunctions<CloudAccount[]>(client, FUNCTIONS_PATHS.listClouds, {})
  const { data } = expectOk(reply)
  if (!Array.isArray(data)) throw new Error('The reply has no list of journals')
  return data
}

export async function findLinkedAccount(client: HttpClient, id: string | undefined) {
  if (!id) return undefined
  const path = FUNCTIONS_PATHS.listLinkedAccounts
  const { data } = await postToFunctions<CloudAccount[]>(client, path, {})
  return data?.find((account) => account.id === id)
}

/** A fresh access token for a Google Drive journal. */
export async function fetchDriveAccessToken(
  client: HttpClient,
  linkedAccountId: string,
  signal?: AbortSignal,
): Promise<string> {
  const { accessToken } = await postToFunctions<never, { accessToken: string }>(
    client,
    FUNCTIONS_PATHS.refreshDriveToken,
    { linkedAccountId },
    signal,
  )
  if (!accessToken) throw new Error('The reply has no access token')
  return accessToken
}

async function saveSelfHostedDrive(client: HttpClient, path: string, body: object) {
  type Reply = { linkedAccount: { id: string } }
  const { linkedAccount } = await postToFunctions<never, Reply>(client, path, body)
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
  const { linkedAccount } = await postToFunctions<never, { linkedAccount: SelfHostedDrive }>(
    client,
    FUNCTIONS_PATHS.getSelfHosted,
    { linkedAccountId },
    signal,
  )
  if (!linkedAccount) throw new Error('The self-hosted drive is not linked')
  return linkedAccount
}

/** Nothing when the record is absent or cannot be read. */
export function getSelfHostedDrive(client: HttpClient, linkedAccountId: string) {
  return fetchSelfHostedDrive(client, linkedAccountId).catch(logFailure)
}
