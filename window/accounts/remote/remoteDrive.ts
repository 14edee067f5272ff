import type { LinkedAccount } from '@shared/journal/records'
import { db } from '@window/services/database'
import { useMainStore } from '@window/services/mainStore'
import { http } from '@window/services/remote/http'
import { accountService } from '../accountService'
import { fetchSelfHostedDrive } from '../clients/clouds'
import type { DriveClient } from '../clients/driveClient'
import { syncDriveIdOf } from '../clients/paths'
import { selfHostedDrive } from '../clients/selfHosted'
import { syncServiceDrive } from '../clients/syncServiceDrive'
import { readPassphrase } from '../keys/storedPassphrase'

/** An encrypted drive whose passphrase has not been entered on this computer. */
export class DriveLockedError extends Error {
  override name = 'DriveLockedError'
  override message = 'The drive is locked'
}

export interface RemoteDrive {
  account: LinkedAccount
  client: DriveClient
  /** Null for a drive that is not encrypted. */
  passphrase: string | null
}

/** The window's client, once it carries a current identity token. */
export async function signedInClient() {
  await accountService.waitForInit
  await accountService.refreshIdTokenIfExpired()
  return http
}

async function clientOf(linkedAccountId: string): Promise<DriveClient> {
  if (!linkedAccountId.startsWith('self-')) {
    return syncServiceDrive(syncDriveIdOf(linkedAccountId), { client: signedInClient })
  }
  const client = await signedInClient()
  const { selfTokens } = useMainStore()
  selfTokens[linkedAccountId] ??= await fetchSelfHostedDrive(client, linkedAccountId)
  return selfHostedDrive(selfTokens[linkedAccountId])
}

/** The window's way to a second-generation journal's server, outside a sync run. */
export async function openRemoteDrive(linkedAccountId: string): Promise<RemoteDrive> {
  const account = await db.linkedAccounts.get({ linkedAccountId })
  if (!account) throw new Error('The journal is not linked')
  const passphrase = account.encryptedPrivateKey ? await readPassphrase(account) : null
  if (account.encryptedPrivateKey && !passphrase) throw new DriveLockedError()
  return { account, client: await clientOf(linkedAccountId), passphrase }
}
