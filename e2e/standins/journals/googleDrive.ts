/*
 * Answers the sync's Google Drive requests from folders held in memory. A bearer token selects the
 * folder before any handler runs. Changes are read from the folder's log by position, while file
 * listings go by order of creation. An upload is either stored at once or opens a session that
 * gathers pieces until the announced size is reached. A deleted file stays in the log with null
 * bytes, which is how its removal shows up among the changes.
 */
import { randomUUID } from 'node:crypto'
import { GOOGLE_DRIVE_PATHS as PATHS } from '@window/accounts/clients/paths'
import { bytesResponse, refuse, type Received } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import { ChangeLog } from './changeLog'

export const GOOGLE_PREFIX = '/google'

export interface DriveItem {
  id: string
  name: string
  mimeType: string
  /**
   * Starts at 1 and grows by one with each replacement, deletion included.
   */
  version: number
  /** Null once the file is deleted. */
  bytes: Buffer | null
  appProperties?: Record<string, string>
  createdTime?: string
}

type Metadata = Pick<DriveItem, 'appProperties' | 'createdTime'>

/** The application-data folder of one Google account. As on Drive, names need not be unique. */
export class AppDataFolder {
  /**
   * Holds deleted files too, so read living ones through `files` or `file`.
   */
  readonly log = new ChangeLog<DriveItem>()
  pageSize = 1000
  /** For one more file. */
  freeSpace = Infinity
  private issuedIds = 0
  /** The place of each file in the order of creation. */
  private readonly places = new Map<string, number>()

  /**
   * The map keeps the order of insertion, so this is oldest first. Deleted files keep their place
   * but are filtered out; a file of zero bytes stays, as an empty Buffer is truthy.
   */
  files(): DriveItem[] {
    return [...this.places.keys()]
      .flatMap((id) => this.log.get(id) ?? [])
      .filter((file) => file.bytes)
  }

  placeOf({ id }: DriveItem): number {
    return this.places.get(id) ?? refuse('notFound', 404)
  }

  newId(): string {
    return `gfile${++this.issuedIds}`
  }

  /**
   * A deleted file is refused just like one that never existed.
   */
  file(id: string): DriveItem & { bytes: Buffer } {
    const file = this.log.get(id)
    return file?.bytes ? { ...file, bytes: file.bytes } : refuse('notFound', 404)
  }

  create(
    name: string,
    mimeType: string,
    bytes: Buffer,
    { id = this.newId(), ...metadata }: Metadata & { id?: string } = {},
  ): DriveItem {
    // Places are never removed, so the id of a deleted file cannot be used again.
    if (this.places.has(id)) refuse('fileIdInUse', 409)
    // For the same reason the count works as a sequence: places run 1, 2, 3 without repeats,
    // whatever is deleted in between.
    this.places.set(id, this.places.size + 1)
    const createdTime = new Date().toISOString()
    return this.log.put({ createdTime, ...metadata, id, name, mimeType, bytes, version: 1 })
  }

  /** Null deletes the file. */
  replace(id: string, bytes: Buffer | null, metadata: Metadata = {}): DriveItem {
    // Also refuses a file already deleted, so a second deletion is a 404.
    const file = this.file(id)
    // Properties are merged key by key: `{ a: '1' }` updated with `{ b: '2' }` keeps both.
    const appProperties = { ...file.appProperties, ...metadata.appProperties }
    return this.log.put({ ...file, bytes, appProperties, version: file.version + 1 })
  }
}

interface Upload {
  /**
   * Set when an existing file is replaced. The id wished for a new file is in `metadata`.
   */
  id?: string
  metadata: Metadata & { id?: string; name?: string; parents?: string[] }
  contentType: string
  /** What has come of an upload in pieces. */
  received?: Buffer
  /** Drive's answer to the last piece. */
  stored?: object
}

/** The part of the Drive REST API that the sync uses. */
export class GoogleDrive {
  private readonly tokens = new Map<string, AppDataFolder>()
  /**
   * Finished sessions stay, so a client that missed the last answer can still ask for it.
   */
  private readonly sessions = new Map<string, Upload>()

  constructor(private readonly server: StandInServer) {
    this.routeLists()
    this.routeFiles()
    this.routeUploads()
  }

  issueToken(folder: AppDataFolder): string {
    const token = `access-${randomUUID()}`
    this.tokens.set(token, folder)
    return token
  }

  /**
   * Folders and open sessions survive; the next request needs a new token.
   */
  revokeTokens(): void {
    this.tokens.clear()
  }

  private route(
    method: string,
    pattern: string,
    handler: (folder: AppDataFolder, request: Received, id: string) => unknown,
  ): void {
    // The token is checked before the handler runs. `id` is the pattern's first group, or empty
    // where it has none.
    this.server.route(method, new RegExp(`^${GOOGLE_PREFIX}${pattern}$`), (request, [id = '']) => {
      const folder = this.tokens.get(request.bearer ?? '') ?? refuse('authError', 401)
      return handler(folder, request, id)
    })
  }

  private describe(item: DriveItem) {
    const { id, name, mimeType, version, bytes, appProperties, createdTime } = item
    const hasThumbnail = mimeType.startsWith('image/')
    const link = `${this.server.origin}${GOOGLE_PREFIX}/thumbnails/${id}=s220`
    const thumbnailLink = hasThumbnail ? link : undefined
    const size = String(bytes?.length)
    const file = { id, name, mimeType, version: String(version), size, appProperties, createdTime }
    return { ...file, hasThumbnail, thumbnailLink }
  }

  private routeLists(): void {
    // The present end of the log, so that reading from this token gives later changes only.
    this.route('GET', PATHS.startPageToken, ({ log }) => ({ startPageToken: `${log.position}` }))
    this.route('GET', PATHS.changes, (folder, { url }) => {
      // With three changes and a page size of two, token 0 gives two changes and `nextPageToken`
      // "2"; token 2 gives the third and `newStartPageToken` "3". A reply carries just one of the
      // two tokens.
      const page = folder.log.after(Number(url.searchParams.get('pageToken')), folder.pageSize)
      const changes = page.items.map((file) =>
        file.bytes
          ? { fileId: file.id, removed: false, file: this.describe(file) }
          : { fileId: file.id, removed: true },
      )
      return { changes, [page.hasMore ? 'nextPageToken' : 'newStartPageToken']: `${page.position}` }
    })
    this.route('GET', PATHS.files, (folder, { url: { searchParams: query } }) => {
      if (query.get('spaces') !== 'appDataFolder') refuse('insufficientScopes', 403)
      // Only an exact match on the name is understood; without one the list is not filtered.
      const name = query.get('q')?.match(/^name = '(.*)'$/)?.[1]
      const found = folder.files().filter((file) => !name || file.name === name)
      const isNewestFirst = query.get('orderBy') === 'createdTime desc'
      if (isNewestFirst) found.reverse()
      // The token is the place of the next page's first file, not an offset, so deletions between
      // pages shift nothing. With places 1 to 5, two per page and newest first, page one holds 5
      // and 4 and its token is "3".
      const start = Number(query.get('pageToken') ?? (isNewestFirst ? Infinity : 0))
      const rest = found.filter((file) =>
        isNewestFirst ? folder.placeOf(file) <= start : folder.placeOf(file) >= start,
      )
      const next = rest[folder.pageSize]
      const files = rest.slice(0, folder.pageSize).map((file) => this.describe(file))
      return { files, nextPageToken: next && String(folder.placeOf(next)) }
    })
  }

  private routeFiles(): void {
    const contentOf = (folder: AppDataFolder, id: string) =>
      bytesResponse(folder.file(id).bytes, folder.file(id).mimeType)
    this.route('GET', `${PATHS.files}/([^/]+)`, (folder, { url }, id) =>
      url.searchParams.get('alt') === 'media'
        ? contentOf(folder, id)
        : this.describe(folder.file(id)),
    )
    // Any requested size gets the full bytes.
    this.route('GET', '/thumbnails/([^=]+)=s\\d+', (folder, _, id) => contentOf(folder, id))
    this.route('GET', PATHS.newIds, (folder, { url: { searchParams: query } }) => {
      if (query.get('space') !== 'appDataFolder') refuse('insufficientScopes', 403)
      return { ids: Array.from({ length: Number(query.get('count')) }, () => folder.newId()) }
    })
    this.route('DELETE', `${PATHS.files}/([^/]+)`, (folder, _, id) => {
      folder.replace(id, null)
      return new Response(null, { status: 204 })
    })
  }

  private routeUploads(): void {
    // With an id the bytes replace that file; without one a new file is made, which must name the
    // application-data folder as its parent.
    const store = (folder: AppDataFolder, { id, metadata, contentType }: Upload, bytes: Buffer) => {
      if (id) return this.describe(folder.replace(id, bytes, metadata))
      if (metadata.parents?.[0] !== 'appDataFolder') refuse('insufficientScopes', 403)
      const { name = 'Untitled', ...properties } = metadata
      return this.describe(folder.create(name, contentType, bytes, properties))
    }
    const begin = (folder: AppDataFolder, request: Received, id: string) => {
      // A session opens with metadata alone, so the size comes from the header that announces it.
      // Otherwise the body's own length counts.
      const size = Number(request.headers['x-upload-content-length'] ?? request.body.length)
      if (size > folder.freeSpace) refuse('storageQuotaExceeded', 403)
      if (request.url.searchParams.get('uploadType') === 'multipart') {
        const { bytes, ...upload } = request.related<Upload['metadata']>()
        return store(folder, { ...upload, id }, bytes)
      }
      const session = randomUUID()
      const contentType = String(request.headers['x-upload-content-type'])
      this.sessions.set(session, { id, metadata: request.json(), contentType })
      const location = `${this.server.origin}${GOOGLE_PREFIX}/sessions/${session}`
      return new Response(null, { headers: { Location: location } })
    }
    this.route('POST', PATHS.upload, begin)
    this.route('PATCH', `${PATHS.upload}/([^/]+)`, begin)
    this.route('PUT', '/sessions/([^/]+)', (folder, { headers, body }, id) => {
      const session = this.sessions.get(id) ?? refuse('notFound', 404)
      const received = session.received ?? Buffer.alloc(0)
      // The 308 tells the client where to go on. `Range` is inclusive: 262144 bytes give
      // `bytes=0-262143`, and with nothing received the header is absent. The default is what had
      // arrived before this request.
      const incomplete = ({ length } = received) => {
        const arrived = length ? { Range: `bytes=0-${length - 1}` } : undefined
        return new Response(null, { status: 308, headers: arrived })
      }
      const contentRange = String(headers['content-range'])
      // A query about progress, without a piece. A finished upload repeats its stored answer.
      if (contentRange.startsWith('bytes */')) return session.stored ?? incomplete()
      // A header that does not match leaves the numbers undefined, and the check on `start` then
      // refuses it.
      const range = /^bytes (\d+)-(\d+)\/(\d+)$/.exec(contentRange) ?? []
      const [start, last, size] = range.slice(1).map(Number)
      const end = received.length + body.length
      const isLast = end === size
      // Every piece but the last must be a multiple of 256 KiB. After 262144 bytes, a last piece
      // of 100 must say `bytes 262144-262243/262244`.
      const isWhole = isLast || body.length % (256 * 1024) === 0
      if (start !== received.length || last !== end - 1 || !isWhole) refuse('badRequest')
      session.received = Buffer.concat([received, body])
      if (!isLast) return incomplete(session.received)
      // The answer is kept for later queries about this session.
      return (session.stored = store(folder, session, session.received))
    })
  }
}
