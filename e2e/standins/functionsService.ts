/*
 * Lists the journals a user can reach and manages the links to Google Drive and self-hosted
 * drives. Other services also register their routes through `route`, which authorises the user and
 * parses the body before it calls the handler. `routeLink` builds on it and finds the link the
 * body names. Links are kept in `links` by way of `link`, while sync drives are asked of `sync`
 * for every listing. Handlers change the stored links in place, so later listings show the change.
 */
import { FUNCTIONS_PATHS } from '@window/accounts/clients/paths'
import type { CloudAccount, SelfHostedDrive } from '@window/services/sessionState'
import { ok, refuse } from './frame/exchange'
import type { StandInServer } from './frame/server'
import { AppDataFolder, type GoogleDrive } from './journals/googleDrive'
import type { SyncService } from './journals/syncService'
import type { User, Users } from './users'

export const FUNCTIONS_PREFIX = '/api/v1'

/**
 * `folder` is set for Google Drive links and `access` for self-hosted ones.
 */
interface Link {
  uid: string
  cloud: CloudAccount
  folder?: AppDataFolder
  access?: SelfHostedDrive
}

/** The product's functions service: which journals a user has linked, and how they are reached. */
export class FunctionsService {
  /** Google Drive journals and self-hosted drives; the sync service knows the sync drives. */
  links: Link[] = []
  /** Further fields of a listed journal, such as its `emailToken`, by `linkedAccountId`. */
  readonly cloudFields = new Map<string, Partial<CloudAccount>>()
  private lastId = 0

  constructor(
    private readonly server: StandInServer,
    private readonly users: Users,
    private readonly sync: SyncService,
    google: GoogleDrive,
  ) {
    this.route(FUNCTIONS_PATHS.listClouds, (user) => ok(this.cloudsOf(user)))
    this.route(FUNCTIONS_PATHS.listLinkedAccounts, (user) => ok(this.cloudsOf(user)))
    this.routeLink(FUNCTIONS_PATHS.refreshDriveToken, ({ folder }) => ({
      accessToken: google.issueToken(folder ?? refuse('account_not_found', 404)),
    }))
    this.routeSelfHosted()
  }

  /** A route for any signed-in user. The handler gives the whole reply. */
  route<Body>(path: string, handler: (user: User, body: Body) => unknown): void {
    this.server.route('POST', FUNCTIONS_PREFIX + path, (request) =>
      handler(this.users.authorise(request), request.json()),
    )
  }

  cloudsOf(user: User): CloudAccount[] {
    const drives = this.sync.drivesOf(user).map(({ id, displayName, encryption }) => {
      // The prefix keeps these ids apart from the `drive-` and `self-` ids made in `link`.
      return { id, linkedAccountId: `sync-${id}`, src: 'sync' as const, displayName, encryption }
    })
    const linked = this.links.filter(({ uid }) => uid === user.uid).map(({ cloud }) => cloud)
    // Later spreads win, so an entry in `cloudFields` can override a field of the journal, even
    // `emailLower`. The results are new objects; changing them does not change the links.
    return [...drives, ...linked].map((cloud) => ({
      emailLower: user.email.toLowerCase(),
      ...cloud,
      ...this.cloudFields.get(cloud.linkedAccountId),
    }))
  }

  /** What the product's site does when the user has granted access to their Drive. */
  linkGoogleDrive(user: User, folder = new AppDataFolder()) {
    return { cloud: this.link(user, 'drive', 'Google Drive', { folder }), folder }
  }

  linkSelfHosted(user: User, access: SelfHostedDrive, displayName = 'Home server'): CloudAccount {
    return this.link(user, 'self', displayName, { access })
  }

  private link(user: User, src: 'drive' | 'self', displayName: string, target: Partial<Link>) {
    // The counter is shared by users and kinds: a first Drive link is `drive-link1`, and a
    // self-hosted one after it `self-link2`.
    const id = `link${++this.lastId}`
    const cloud = { id, linkedAccountId: `${src}-${id}`, src, displayName }
    this.links.push({ ...target, uid: user.uid, cloud })
    // This is the stored object, so a later change of its name is visible to whoever holds it.
    return cloud
  }

  private routeLink<Body>(path: string, handler: (link: Link, body: Body) => unknown): void {
    this.route<Body & { linkedAccountId: string }>(path, (user, body) => {
      // Both the user and the id must match, so another user's link gives the same 404 as an
      // unknown id. Sync drives are not in `links` and are not found here either.
      const link = this.links.find(
        ({ uid, cloud }) => uid === user.uid && cloud.linkedAccountId === body.linkedAccountId,
      )
      return handler(link ?? refuse('account_not_found', 404), body)
    })
  }

  private routeSelfHosted(): void {
    // These calls carry their result in `linkedAccount`, where `ok` would put it in `data`.
    const reply = (linkedAccount: unknown) => ({ status: 'ok', linkedAccount })
    type NewLink = SelfHostedDrive & { displayName: string }
    this.route<NewLink>(FUNCTIONS_PATHS.linkSelfHosted, (user, { displayName, ...access }) =>
      reply(this.linkSelfHosted(user, access, displayName)),
    )
    this.routeLink(FUNCTIONS_PATHS.getSelfHosted, ({ access }) => reply(access))
    type Update = { newApiToken: string | null; newDisplayName: string | null }
    this.routeLink<Update>(FUNCTIONS_PATHS.updateSelfHosted, ({ access, cloud }, update) => {
      // Null or an empty string leaves the token as it is, and the same holds for the name. The
      // access object is changed in place, so `getSelfHosted` gives the new token from then on.
      if (access && update.newApiToken) access.apiToken = update.newApiToken
      if (update.newDisplayName) cloud.displayName = update.newDisplayName
      return reply(cloud)
    })
  }
}
