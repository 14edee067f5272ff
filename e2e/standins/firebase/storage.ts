import { bytesResponse, refuse, type Received } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import type { SyncService } from '../journals/syncService'
import type { User, Users } from '../users'

export interface StoredObject {
  bucket: string
  bytes: Buffer
  contentType: string
  customMetadata: Record<string, string>
}

/** The REST side of Firebase Cloud Storage, as its SDK reaches an emulator. */
export class StorageService {
  /** By path. */
  readonly objects = new Map<string, StoredObject>()

  constructor(
    server: StandInServer,
    private readonly users: Users,
    sync: SyncService,
  ) {
    server.route('POST', /^\/v0\/b\/([^/]+)\/o$/, (request, [bucket = '']) => {
      const name = request.url.searchParams.get('name') ?? ''
      const user = this.ownerOf(name, request)
      const { metadata, contentType, bytes } = request.related<{
        metadata?: Record<string, string>
      }>()
      const customMetadata = metadata.metadata ?? {}
      sync.takeUpload(user, name, bytes, customMetadata)
      this.objects.set(name, { bucket, bytes, contentType, customMetadata })
      if (name.includes('/avatars/')) user.photoURL = `${server.origin}/avatars/${name}`
      return { bucket, name, contentType, size: String(bytes.length) }
    })
    server.route('DELETE', /^\/v0\/b\/[^/]+\/o\/(.+)$/, (request, [name = '']) => {
      this.ownerOf(name, request)
      if (!this.objects.delete(name)) refuse('not_found', 404)
    })
    server.route('GET', /^\/avatars\/(from\/.+)$/, (_, [name = '']) => {
      const { bytes, contentType } = this.objects.get(name) ?? refuse('not_found', 404)
      return bytesResponse(bytes, contentType)
    })
  }

  /** The second segment of every path names the one user who may write there. */
  private ownerOf(path: string, { headers }: Received): User {
    const token = headers.authorization?.replace(/^Firebase /, '')
    const user = this.users.ofToken(token) ?? refuse('unauthorized', 401)
    return path.split('/')[1] === user.uid ? user : refuse('forbidden', 403)
  }
}
