/*
 * Takes uploads, whole or in pieces, into `objects`, and deletes them and serves avatars from
 * there. Both kinds of upload begin at the same route, which first checks the owner, and end in
 * `store`, which passes the bytes to `sync` before keeping them. An upload in pieces gets a
 * session whose address the client then posts to until it finalises. `objects` is public, so other
 * services can look up what has arrived.
 */
import { randomUUID } from 'node:crypto'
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

interface Upload {
  metadata: { metadata?: Record<string, string> }
  contentType: string
  bytes: Buffer
}

/** An upload that comes in pieces. */
interface Session {
  received: Buffer
  /**
   * Called with the bytes of all pieces together; its result is the body of the last answer.
   */
  finish(bytes: Buffer): unknown
}

/** The REST side of Firebase Cloud Storage, as its SDK reaches an emulator. */
export class StorageService {
  /** By path. */
  readonly objects = new Map<string, StoredObject>()
  private readonly sessions = new Map<string, Session>()

  constructor(
    server: StandInServer,
    private readonly users: Users,
    sync: SyncService,
  ) {
    server.route('POST', /^\/v0\/b\/([^/]+)\/o$/, (request, [bucket = '']) => {
      const name = request.url.searchParams.get('name') ?? ''
      const user = this.ownerOf(name, request)
      const store = ({ metadata, contentType, bytes }: Upload) => {
        const customMetadata = metadata.metadata ?? {}
        // Comes first so that an upload which `sync` refuses by throwing is not kept in `objects`.
        sync.takeUpload(user, name, bytes, customMetadata)
        this.objects.set(name, { bucket, bytes, contentType, customMetadata })
        // The address repeats the whole name, so `from/u1/avatars/a.png` is fetched at
        // `/avatars/from/u1/avatars/a.png`, which the avatar route below takes apart again.
        if (name.includes('/avatars/')) user.photoURL = `${server.origin}/avatars/${name}`
        return { bucket, name, contentType, size: String(bytes.length) }
      }
      if (request.headers['x-goog-upload-protocol'] === 'multipart') return store(request.related())
      const contentType = String(request.headers['x-goog-upload-header-content-type'])
      const session = randomUUID()
      this.sessions.set(session, {
        received: Buffer.alloc(0),
        // `request` is the one that opened the session: its body holds the metadata, while the
        // bytes come with later requests.
        finish: (bytes) => store({ metadata: request.json(), contentType, bytes }),
      })
      const address = `${server.origin}/v0/sessions/${session}`
      const headers = { 'X-Goog-Upload-Status': 'active', 'X-Goog-Upload-URL': address }
      return new Response(null, { headers })
    })
    server.route('POST', /^\/v0\/sessions\/(.+)$/, ({ headers, body }, [id = '']) => {
      const session = this.sessions.get(id) ?? refuse('not_found', 404)
      const command = String(headers['x-goog-upload-command'])
      // A query adds nothing; it lets the client learn from the size header where to resume.
      if (command !== 'query') {
        // Pieces must come without gap or overlap. After 5 bytes the next offset has to be 5; a
        // repeated piece with offset 0 is refused, and so is a missing offset.
        const isNext = Number(headers['x-goog-upload-offset']) === session.received.length
        if (!isNext) refuse('invalid_offset')
        session.received = Buffer.concat([session.received, body])
      }
      // The command can be combined, as in `upload, finalize`, so the last piece and the end may
      // share one request.
      const isLast = command.endsWith('finalize')
      return Response.json(isLast ? session.finish(session.received) : {}, {
        headers: {
          'X-Goog-Upload-Status': isLast ? 'final' : 'active',
          'X-Goog-Upload-Size-Received': String(session.received.length),
        },
      })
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
    // For `from/u1/photo` the second segment is `u1`, so that user passes and another gets a 403.
    return path.split('/')[1] === user.uid ? user : refuse('forbidden', 403)
  }
}
