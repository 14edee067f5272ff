/*
 * Serves shared drives to signed-in users. Requests pass through nested routes: `route` finds the
 * user, `routeDrive` adds the drive and checks membership, and `routeOwnDrive` admits the owner
 * alone and answers with the drive's profile. Ownership is a matter of order, the first member
 * being the owner. File bytes do not come through these routes but through `takeUpload`.
 * Encryption keys are accepted only with a token that `validateKeys` handed out for the same
 * public key.
 */
import { constants, publicEncrypt, randomUUID } from 'node:crypto'
import { SYNC_PATHS } from '@window/accounts/clients/paths'
import type { ValidatedKeys } from '@window/accounts/clients/syncDrives'
import type { FileUploadFields } from '@window/accounts/clients/wire'
import type { DriveKeys } from '@window/accounts/keys/driveCipher'
import type { DriveEncryption } from '@window/accounts/keys/driveKeys'
import { ok, refuse } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import type { User, Users } from '../users'
import { Drive } from './drive'
import { driveCalls, tagPage, usageOf, type DriveRequest } from './driveCalls'

export const SYNC_PREFIX = '/v1'

const INVITATION_LIFE_MS = 24 * 3_600_000
/**
 * Captures the user, drive and entry ids. A last segment must follow but is not used.
 */
const UPLOAD_PATH = /^fileUpload\/([^/]+)\/syncDrives\/([^/]+)\/entries\/([^/]+)\/[^/]+$/

/**
 * Only the holder of the private key can read the result. RSA-OAEP takes short texts only, fewer
 * bytes than the key has.
 */
function encryptFor(key: string, text: string): string {
  const options = { key, padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: 'sha256' }
  return publicEncrypt(options, Buffer.from(text)).toString('base64')
}

/** The product's sync service. It sends every field, whichever were asked for. */
export class SyncService {
  readonly drives = new Map<string, Drive>()
  readonly invitations = new Map<string, { drive: Drive; expiry: number }>()
  membersLimit = 5
  /** The public key that each handed-out token vouches for. */
  private readonly keyTokens = new Map<string, string>()
  /**
   * Never goes back, so a deleted drive's id is not given to another.
   */
  private lastId = 0

  constructor(
    private readonly server: StandInServer,
    private readonly users: Users,
  ) {
    this.routeContent()
    this.routeDrives()
    this.routeKeys()
    this.routeSharing()
  }

  addDrive(owner: User, displayName = 'My Journal', encryption: DriveKeys | null = null): Drive {
    // Counted before the new drive is added. Drives shared with the user count too, so a member of
    // another's drive gets no primary one here.
    const primary = this.drivesOf(owner).length === 0
    const drive = new Drive(`drive${++this.lastId}`, displayName)
    this.drives.set(drive.id, Object.assign(drive, { members: [owner.uid], primary, encryption }))
    return drive
  }

  drivesOf(user: User): Drive[] {
    return [...this.drives.values()].filter((drive) => drive.members.includes(user.uid))
  }

  /** What the service does when an object appears in the media bucket; it ignores other paths. */
  takeUpload(user: User, path: string, bytes: Buffer, customMetadata: object = {}): void {
    // A path of another shape leaves `uid` undefined and is dropped without an error.
    const [, uid, driveId = '', entryId = ''] = UPLOAD_PATH.exec(path) ?? []
    if (!uid) return
    if (uid !== user.uid) refuse('forbidden', 403)
    const drive = this.driveFor(user, driveId)
    // Storage has accepted the bytes by then, so nobody hears of an entry that is gone.
    if (drive.entries.get(entryId))
      drive.addFile(entryId, bytes, customMetadata as FileUploadFields)
  }

  /** A route for any signed-in user. The handler gives the whole reply. */
  route<Body>(path: string, handler: (user: User, body: Body) => unknown): void {
    this.server.route('POST', SYNC_PREFIX + path, (request) =>
      handler(this.users.authorise(request), request.json()),
    )
  }

  /** A route for the members of the drive that the body's `syncDriveId` names. */
  routeDrive<Body>(path: string, handler: (drive: Drive, body: Body, user: User) => unknown): void {
    this.route<Body & { syncDriveId: string }>(path, (user, body) =>
      handler(this.driveFor(user, body.syncDriveId), body, user),
    )
  }

  private routeOwnDrive<Body>(path: string, change: (drive: Drive, body: Body) => void): void {
    this.routeDrive<Body>(path, (drive, body, user) => {
      // The first member is the owner, so the order of `members` must be kept.
      if (drive.members[0] !== user.uid) refuse('forbidden', 403)
      change(drive, body)
      // Made after the change, so the caller sees the new state. It works after a deletion too, as
      // the drive object is still at hand.
      return ok(this.profileOf(drive))
    })
  }

  private driveFor(user: User, id: string): Drive {
    const drive = this.drives.get(id) ?? refuse('sync_drive_not_found', 404)
    return drive.members.includes(user.uid) ? drive : refuse('forbidden', 403)
  }

  private profileOf(drive: Drive) {
    // Keeps the order of the members, so `users[0]` below is the owner. A uid without a user
    // record still appears, with no name or photo.
    const users = drive.members.map((uid) => {
      const { displayName, photoURL } = this.users.all.get(uid) ?? {}
      return { uid, displayName, photoURL }
    })
    const owner = { ...users[0], primary: drive.primary }
    return { ...usageOf(drive), owner, users, legacy: drive.legacy }
  }

  private routeContent(): void {
    const { calls, changeLists } = driveCalls(this.server, '/sync-files', this.drives)
    for (const [name, call] of calls) {
      this.routeDrive<DriveRequest>(SYNC_PATHS[name], (drive, body) => ok(call(drive, body)))
    }
    for (const [name, list] of changeLists) {
      this.routeDrive<DriveRequest>(SYNC_PATHS[name], (drive, { timestamp = 0 }) => {
        const { items, position, hasMore } = list(drive, timestamp)
        // The next request goes on from `timestamp`. Here `lastId` only signals that more follows,
        // since this route does not read it back.
        return ok(items, { timestamp: position, lastId: hasMore ? items.at(-1)?.id : '' })
      })
    }
    this.routeDrive<DriveRequest>(SYNC_PATHS.listTags, (drive, { lastId }) => {
      const { tags, nextId } = tagPage(drive, lastId)
      return ok(tags, { lastId: nextId })
    })
  }

  private routeDrives(): void {
    type NewDrive = { displayName: string; encryption: ValidatedKeys | null }
    this.route<NewDrive>(SYNC_PATHS.createDrive, (user, { displayName, encryption }) => {
      // Null stands for an unencrypted drive and needs no token.
      const keys = encryption && this.checkKeys(encryption)
      return ok(this.profileOf(this.addDrive(user, displayName, keys)))
    })
    this.route(SYNC_PATHS.listDrives, (user) =>
      ok(this.drivesOf(user).map((drive) => this.profileOf(drive))),
    )
    this.routeDrive(SYNC_PATHS.getDrive, (drive) => ok(this.profileOf(drive)))
    this.routeOwnDrive<NewDrive>(SYNC_PATHS.renameDrive, (drive, { displayName }) => {
      drive.displayName = displayName
    })
    this.routeOwnDrive(SYNC_PATHS.setPrimaryDrive, (drive) => {
      for (const other of this.drives.values()) {
        // Touches only drives with the same owner, so one of them ends up primary and those of
        // others keep their setting.
        if (other.members[0] === drive.members[0]) other.primary = other === drive
      }
    })
    this.routeOwnDrive(SYNC_PATHS.deleteDrive, (drive) => this.drives.delete(drive.id))
  }

  private checkKeys({ token, publicKey, encryptedPrivateKey }: ValidatedKeys): DriveKeys {
    // The token was sent out only in encrypted form, so presenting it shows that the caller could
    // decrypt with the matching private key. An unknown token gives undefined and is refused.
    if (this.keyTokens.get(token) !== publicKey) refuse('invalid_keys')
    return { publicKey, encryptedPrivateKey }
  }

  private routeKeys(): void {
    // The first half of setting up keys: the client decrypts `encryptedToken` and returns it with
    // the keys to `createDrive` or `setEncryption`.
    this.route<{ encryption: DriveEncryption }>(SYNC_PATHS.validateKeys, (_, { encryption }) => {
      const token = randomUUID()
      this.keyTokens.set(token, encryption.publicKey)
      return ok({
        ...encryption,
        encryptedTestData: encryptFor(encryption.publicKey, encryption.testData),
        encryptedToken: encryptFor(encryption.publicKey, token),
      })
    })
    type Change = { enable: boolean; encryption: ValidatedKeys }
    this.routeOwnDrive<Change>(SYNC_PATHS.setEncryption, (drive, { enable, encryption }) => {
      const keys = enable ? this.checkKeys(encryption) : null
      // The same public key with a newly wrapped private key leaves existing entries readable, so
      // it is allowed at any time. Turning encryption on or off, or changing the key pair, needs a
      // drive without entries.
      const isRewrapped = keys?.publicKey === drive.encryption?.publicKey
      if (!isRewrapped && drive.entries.size > 0) refuse('sync_drive_not_empty', 409)
      drive.encryption = keys
    })
  }

  private routeSharing(): void {
    // Any member may invite, not just the owner.
    this.routeDrive(SYNC_PATHS.invite, (drive) => {
      const inviteCode = randomUUID().slice(0, 8)
      const expiry = Date.now() + INVITATION_LIFE_MS
      this.invitations.set(inviteCode, { drive, expiry })
      return { status: 'ok', inviteCode, expiry }
    })
    this.route<{ inviteCode: string }>(SYNC_PATHS.join, ({ uid }, { inviteCode }) => {
      const { drive, expiry } = this.invitations.get(inviteCode) ?? refuse('invite_not_found', 404)
      if (expiry < Date.now()) refuse('invite_expired', 410)
      // Joining again changes nothing, even when the drive is full. The code is not used up and
      // admits others until it expires.
      if (!drive.members.includes(uid)) {
        // The owner counts: a limit of 5 leaves room for four others.
        if (drive.members.length >= this.membersLimit) refuse('shared_users_limit_exceeded', 403)
        drive.members.push(uid)
      }
      return ok(this.profileOf(drive))
    })
    this.routeDrive<{ userId: string }>(SYNC_PATHS.removeUser, (drive, { userId }, { uid }) => {
      const [owner] = drive.members
      // The owner can remove anyone but themselves; other members can remove only themselves.
      if (userId === owner || (uid !== owner && uid !== userId)) refuse('forbidden', 403)
      drive.members = drive.members.filter((member) => member !== userId)
      // Someone who has just left is no longer a member and gets no profile.
      return ok(userId === uid ? {} : this.profileOf(drive))
    })
  }
}
