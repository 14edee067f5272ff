// The sync service's calls on a drive as a whole.
import type { HttpClient } from '@window/services/http'
import type { CloudAccount } from '@window/services/sessionState'
import { DriveCipher, type DriveKeys } from '../keys/driveCipher'
import type { DriveEncryption } from '../keys/driveKeys'
import { findLinkedAccount } from './clouds'
import { SYNC_PATHS } from './paths'
import { logFailure, postToSync } from './requests'
import type { SyncDriveProfile } from './wire'

/** Keys with the service's proof that whoever sends them can open them. */
export interface ValidatedKeys extends DriveKeys {
  token: string
}

async function dataOf<Data>(client: HttpClient, path: string, body: object) {
  return (await postToSync<Data>(client, path, body)).data
}

export function listSyncDrives(client: HttpClient, fields: string[]) {
  return dataOf<SyncDriveProfile[]>(client, SYNC_PATHS.listDrives, { fields }).catch(logFailure)
}

export function getSyncDrive(client: HttpClient, syncDriveId: string, fields: string[]) {
  const body = { syncDriveId, fields }
  return dataOf<SyncDriveProfile>(client, SYNC_PATHS.getDrive, body).catch(logFailure)
}

export function renameSyncDrive(client: HttpClient, syncDriveId: string, displayName: string) {
  return dataOf(client, SYNC_PATHS.renameDrive, { syncDriveId, displayName })
}

export function setPrimarySyncDrive(client: HttpClient, syncDriveId: string) {
  return dataOf(client, SYNC_PATHS.setPrimaryDrive, { syncDriveId })
}

export function deleteSyncDrive(client: HttpClient, syncDriveId: string) {
  return dataOf(client, SYNC_PATHS.deleteDrive, { syncDriveId })
}

export async function createSyncDrive(
  client: HttpClient,
  displayName: string,
  encryption: ValidatedKeys | null,
): Promise<CloudAccount | undefined> {
  const body = { displayName: displayName || 'My Journal', encryption }
  const drive = await dataOf<{ id?: string }>(client, SYNC_PATHS.createDrive, body)
  return findLinkedAccount(client, drive?.id)
}

/** Refused with "invite_not_found", "invite_expired" or "shared_users_limit_exceeded". */
export async function joinSyncDrive(client: HttpClient, inviteCode: string) {
  const drive = await dataOf<{ id?: string }>(client, SYNC_PATHS.join, { inviteCode })
  return findLinkedAccount(client, drive?.id)
}

export function setSyncDriveEncryption(
  client: HttpClient,
  syncDriveId: string,
  enable: boolean,
  encryption: ValidatedKeys | null,
) {
  return postToSync(client, SYNC_PATHS.setEncryption, { syncDriveId, enable, encryption })
}

/** Answers the service's challenge; nothing when its test text does not come back. */
export async function validateDriveKeys(
  client: HttpClient,
  encryption: DriveEncryption,
  passphrase: string,
): Promise<ValidatedKeys | undefined> {
  type Challenge = DriveEncryption & { encryptedTestData: string; encryptedToken: string }
  const challenge = await dataOf<Challenge>(client, SYNC_PATHS.validateKeys, { encryption })
  if (!challenge) throw new Error('The reply has no challenge')
  const { encryptedPrivateKey, publicKey, testData } = challenge
  const cipher = await DriveCipher.open(challenge, passphrase)
  if ((await cipher.decryptText(challenge.encryptedTestData)) !== testData) return undefined
  const token = await cipher.decryptText(challenge.encryptedToken)
  return { encryptedPrivateKey, publicKey, token }
}

export async function inviteToSyncDrive(client: HttpClient, syncDriveId: string) {
  type Invitation = { inviteCode: string; expiry: number }
  const reply = await postToSync<never, Invitation>(client, SYNC_PATHS.invite, {
    syncDriveId,
  }).catch(logFailure)
  return reply?.inviteCode ? { inviteCode: reply.inviteCode, expiry: reply.expiry ?? 0 } : undefined
}

/** The profile after the removal; empty when the caller may no longer read it. */
export function removeSyncDriveUser(
  client: HttpClient,
  syncDriveId: string,
  userId: string,
  fields: string[],
) {
  const body = { syncDriveId, userId, fields }
  return dataOf<Partial<SyncDriveProfile>>(client, SYNC_PATHS.removeUser, body)
}

/** Replaces the drive's plan; an interval of 0 days without trustees removes it. */
export function createLegacyPlan(
  client: HttpClient,
  syncDriveId: string,
  interval: number,
  trusteeEmails: string[],
) {
  type Schedule = { execDaysBefore: number; notifyDaysBefore: number }
  const body = { syncDriveId, interval, trusteeEmails }
  return postToSync<Schedule>(client, SYNC_PATHS.createLegacyPlan, body)
}
