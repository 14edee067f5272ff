/*
 * Serves the requests about a user's saved preference, totem care and photo totems from memory.
 * The constructor registers the routes, and handlers reach a user's state through `of`, which
 * hands out the live record, so a change made by one request is seen by the next. Care looks up
 * growth rules in the catalogue and asks `gems` for the reward. A photo totem becomes ready once
 * its announced path appears in `storage.objects`, which this class reads but does not fill.
 */
import type { ZuzoPreference } from '@window/companion/preferences/preferenceCodec'
import type { StorageService } from '../firebase/storage'
import { bytesResponse, refuse } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import type { FunctionsService } from '../functionsService'
import type { User } from '../users'
import { GemService } from './gemService'
import { TotemCatalogue } from './totemCatalogue'

const PATH = '/user/preferences/zuzo'

interface Saved {
  preference?: ZuzoPreference
  books?: unknown
  /** The path of each photo's upload, by photo id. */
  photos: Map<string, string>
}

/** The companion's saved preferences, the care of totems, and the making of photo totems. */
export class RoomService {
  readonly catalogue: TotemCatalogue
  readonly gems: GemService
  private readonly saved = new Map<string, Saved>()
  /**
   * Shared by all users, so a photo id is not repeated within one instance.
   */
  private lastPhoto = 0

  constructor(
    private readonly server: StandInServer,
    private readonly functions: FunctionsService,
    private readonly storage: StorageService,
  ) {
    this.catalogue = new TotemCatalogue(server)
    this.gems = new GemService(functions, this.catalogue)

    functions.route(`${PATH}/get`, (user) => {
      const { preference, books } = this.of(user)
      const { tokenBalance, totemInventory } = this.gems.of(user)
      return { exists: !!preference, preference, books, tokenBalance, totemInventory }
    })
    // Replaces the preference as a whole. A body without one clears it, and `get` then answers
    // `exists: false`.
    functions.route<Pick<Saved, 'preference'>>(`${PATH}/update`, (user, { preference }) => {
      this.of(user).preference = preference
      return { tokenBalance: this.gems.of(user).tokenBalance }
    })
    this.routeCare('water', 'water')
    this.routeCare('feed', 'food')
    this.routePhotos()
  }

  /**
   * Creates the record on first use and gives the stored object itself, not a copy. Callers rely
   * on this when they assign to it.
   */
  of({ uid }: User): Saved {
    const saved = this.saved.get(uid) ?? { photos: new Map() }
    this.saved.set(uid, saved)
    return saved
  }

  private routeCare(call: string, kind: string): void {
    this.functions.route<{ instanceId: string }>(`${PATH}/totem/${call}`, (user, body) => {
      const placed = this.of(user).preference?.totems.instances ?? []
      // `instanceId` names one placed copy, while `totemId` names its entry in the catalogue.
      // Without a saved preference the list is empty, so the answer is a 404.
      const instance = placed.find(({ id }) => id === body.instanceId) ?? refuse('not_found', 404)
      const { grow, growth } = this.catalogue.get(instance.totemId)
      if (grow !== kind || !growth) refuse('invalid_totem')
      // An instance that has not grown counts as stage 0. With a `maxStage` of 2, successive calls
      // give 1, 2 and then 2 again.
      const stage = Math.min(growth.maxStage, (instance.growthStage ?? 0) + 1)
      const growthUpdatedAt = Date.now()
      // Changes the instance inside the saved preference, so the next `get` shows the new stage.
      Object.assign(instance, { growthStage: stage, growthUpdatedAt })
      return { stage, growthUpdatedAt, rewarded: this.gems.of(user).grant('care') }
    })
  }

  private routePhotos(): void {
    const { functions, server, storage } = this
    const statusOf = (user: User, photoId: string) => {
      // An id that was cancelled, or belongs to another user, has no path here and is reported as
      // failed rather than refused.
      const path = this.of(user).photos.get(photoId)
      if (!path) return { status: 'failed', failure: 'photo_not_found' }
      if (!storage.objects.has(path)) return { status: 'processing' }
      return { status: 'ready', url: `${server.origin}/${path}`, width: 500, height: 400 }
    }
    functions.route(`${PATH}/photo-totem/initiate`, (user) => {
      const photoId = `photo${++this.lastPhoto}`
      const sourcePath = `photoTotems/${user.uid}/${photoId}`
      this.of(user).photos.set(photoId, sourcePath)
      return { photoId, sourcePath }
    })
    type Asked = { photoId: string; photoIds?: string[] }
    functions.route<Asked>(`${PATH}/photo-totem/status`, (user, { photoId, photoIds }) =>
      photoIds
        ? { photos: Object.fromEntries(photoIds.map((id) => [id, statusOf(user, id)])) }
        : statusOf(user, photoId),
    )
    functions.route<Asked>(`${PATH}/photo-totem/cancel`, (user, { photoId }) => {
      // Forgets the id alone; an object that was already uploaded stays in storage.
      this.of(user).photos.delete(photoId)
    })
    // The group leaves out the leading slash, so it equals the key under which the upload was
    // stored.
    server.route('GET', /^\/(photoTotems\/.+)$/, (_, [path = '']) => {
      const { bytes, contentType } = storage.objects.get(path) ?? refuse('not_found', 404)
      return bytesResponse(bytes, contentType)
    })
  }
}
