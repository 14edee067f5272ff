// The sync service's calls on a drive as a whole.
import { z } from '@shared/zodWithoutEval'
import type { HttpClient } from '@window/services/remote/http'
import { confirmation, confirmed, line, number } from '@window/services/remote/replySchemas'
import { replyData, replyWith, shortList, text } from '@window/services/remote/replySchemas'
import type { CloudAccount } from '@window/services/sessionState'
import { DriveCipher, type DriveKeys } from '../keys/driveCipher'
import type { DriveEncryption } from '../keys/driveKeys'
import { findLinkedAccount } from './clouds'
import { SYNC_PATHS } from './paths'
import { syncDriveProfile } from './records'
import { callSync, logFailure } from './requests'

/** Keys with the service's proof that whoever sends them can open them. */
export interface ValidatedKeys extends DriveKeys {
  /**
   * Decrypted from the challenge in `validateDriveKeys`; it travels with the keys when a drive is
   * created or its encryption is set.
   */
  token: string
}

/**
 * The reply to creating and to joining a drive. Its data may be absent, so both callers read the
 * id with `?.`.
 */
const createdDrive = confirmation(z.object({ id: text }))

export function listSyncDrives(client: HttpClient, fields: string[]) {
  const drives = replyData(shortList(syncDriveProfile))
  // A failure ends in `logFailure` here and in `getSyncDrive`, while the calls below that change a
  // drive let it reject, so that their callers can tell a refusal from success.
  return callSync(client, SYNC_PATHS.listDrives, drives, { fields }).catch(logFailure)
}

export function getSyncDrive(client: HttpClient, syncDriveId: string, fields: string[]) {
  const body = { syncDriveId, fields }
  const profile = replyData(syncDriveProfile)
  return callSync(client, SYNC_PATHS.getDrive, profile, body).catch(logFailure)
}

export function renameSyncDrive(client: HttpClient, syncDriveId: string, displayName: string) {
  return callSync(client, SYNC_PATHS.renameDrive, confirmed, { syncDriveId, displayName })
}

export function setPrimarySyncDrive(client: HttpClient, syncDriveId: string) {
  return callSync(client, SYNC_PATHS.setPrimaryDrive, confirmed, { syncDriveId })
}

export function deleteSyncDrive(client: HttpClient, syncDriveId: string) {
  return callSync(client, SYNC_PATHS.deleteDrive, confirmed, { syncDriveId })
}

export async function createSyncDrive(
  client: HttpClient,
  displayName: string,
  encryption: ValidatedKeys | null,
): Promise<CloudAccount | undefined> {
  // `||` rather than `??`, so that an empty name gets the default too. `encryption` is sent as
  // null for a drive without keys.
  const body = { displayName: displayName || 'My Journal', encryption }
  const drive = await callSync(client, SYNC_PATHS.createDrive, createdDrive, body)
  // The service tells only the new drive's id, so the account is looked up with a second request.
  // The drive exists by then: an undefined result or a failure here does not mean that it was not
  // created, and repeating the call could make another.
  return findLinkedAccount(client, drive?.id)
}

/** Refused with "invite_not_found", "invite_expired" or "shared_users_limit_exceeded". */
export async function joinSyncDrive(client: HttpClient, inviteCode: string) {
  const drive = await callSync(client, SYNC_PATHS.join, createdDrive, { inviteCode })
  // The same second step as in `createSyncDrive`: the invitation has been accepted even if the
  // lookup finds nothing.
  return findLinkedAccount(client, drive?.id)
}

export function setSyncDriveEncryption(
  client: HttpClient,
  syncDriveId: string,
  enable: boolean,
  encryption: ValidatedKeys | null,
) {
  // `enable` and `encryption` are passed on as given; that they suit each other is not checked
  // here.
  const body = { syncDriveId, enable, encryption }
  return callSync(client, SYNC_PATHS.setEncryption, confirmed, body)
}

/**
 * `testData` is the plain text that `encryptedTestData` must decrypt to, which tells whether the
 * passphrase opened the right key. `encryptedToken` is opened with the same cipher.
 */
const keyChallenge = z.object({
  encryptedPrivateKey: z.string(),
  publicKey: z.string(),
  testData: z.string(),
  encryptedTestData: z.string(),
  encryptedToken: z.string(),
})

/** Answers the service's challenge; nothing when its test text does not come back. */
export async function validateDriveKeys(
  client: HttpClient,
  encryption: DriveEncryption,
  passphrase: string,
): Promise<ValidatedKeys | undefined> {
  const reply = replyData(keyChallenge)
  const challenge = await callSync(client, SYNC_PATHS.validateKeys, reply, { encryption })
  const { encryptedPrivateKey, publicKey, testData } = challenge
  // The cipher is opened from the keys in the challenge, not from the `encryption` argument. An
  // error thrown here or while decrypting rejects, so a caller has to expect that as well as
  // undefined.
  const cipher = await DriveCipher.open(challenge, passphrase)
  // The token is decrypted only after the texts match, so no `ValidatedKeys` come from a key that
  // failed the test.
  if ((await cipher.decryptText(challenge.encryptedTestData)) !== testData) return undefined
  const token = await cipher.decryptText(challenge.encryptedToken)
  // The keys are those of the challenge, the very ones that the cipher was opened with, so the
  // token and the keys belong together.
  return { encryptedPrivateKey, publicKey, token }
}

export function inviteToSyncDrive(client: HttpClient, syncDriveId: string) {
  // An invitation without a readable expiry is still usable, so its time reads as 0 instead of
  // failing the reply.
  const invitation = replyWith({ inviteCode: line, expiry: number.catch(0) })
  return callSync(client, SYNC_PATHS.invite, invitation, { syncDriveId }).catch(logFailure)
}

/** The profile after the removal; without an owner when the caller may no longer read it. */
export function removeSyncDriveUser(
  client: HttpClient,
  syncDriveId: string,
  userId: string,
  fields: string[],
) {
  const body = { syncDriveId, userId, fields }
  return callSync(client, SYNC_PATHS.removeUser, confirmation(syncDriveProfile), body)
}

/**
 * Replaces the drive's plan; an interval of 0 days without trustees removes it. Gives the plan's
 * schedule, if the service tells it.
 */
export function createLegacyPlan(
  client: HttpClient,
  syncDriveId: string,
  interval: number,
  trusteeEmails: string[],
) {
  const schedule = z.object({ execDaysBefore: number, notifyDaysBefore: number })
  // The interval and the whole list of trustees go out together, so a caller that changes one must
  // send the other again, or it is lost.
  const body = { syncDriveId, interval, trusteeEmails }
  return callSync(client, SYNC_PATHS.createLegacyPlan, confirmation(schedule), body)
}
