import { randomString } from '@shared/journal/ids'
import { z } from '@shared/zodWithoutEval'
import { config } from '@window/services/config'
import { callService, HttpClient, HttpError, type ServiceCall } from '@window/services/remote/http'
import {
  flag,
  listOf,
  notRefused,
  number,
  optional,
  text,
} from '@window/services/remote/replySchemas'
import { GOOGLE_DRIVE_PATHS as PATHS } from './paths'
import {
  isBroken,
  isFull,
  noRoom,
  REQUEST_TIMEOUT_MS,
  RETRY_DELAY_MS,
  sleep,
  UPLOAD_TIMEOUT_MS,
  withRetry,
  type Pacing,
} from './requests'

const FOLDER = 'appDataFolder'
const FILE_FIELDS = 'id,name,mimeType,size,hasThumbnail,version,appProperties'
const PAGE_SIZE = 1000
/** Drive takes 124 bytes for the name and the value of a property. */
const KEPT_UPLOAD_IDS = 12
const IDS_AT_ONCE = 100
/**
 * Drive asks for an upload session above this size, and for pieces of whole 256 KB. The host is told of each
 * request with its whole body, so a film in one piece would take gigabytes of memory.
 */
const LARGEST_REQUEST = 5 * 1024 * 1024
/** Of one piece of a film. Their pauses add up to a minute, in which most networks return. */
const MAX_TRIES = 8

const driveFile = z.object({
  id: z.string().min(1),
  name: text,
  mimeType: text.catch(''),
  size: optional(number),
  hasThumbnail: optional(flag),
  /** A 64-bit number, as text. */
  version: text,
  /** Stay when a client that does not know them writes the file. */
  appProperties: optional(z.object({ uploadIds: optional(text) })),
})

const driveChange = z.object({
  fileId: optional(text),
  removed: optional(flag),
  file: optional(driveFile),
})

export type DriveFile = z.infer<typeof driveFile>

/** Those of the latest uploads that led to the file's state. */
export const uploadIdsOf = (file: Pick<DriveFile, 'appProperties'> | null | undefined) =>
  file?.appProperties?.uploadIds?.split(' ') ?? []

const urlOf = (path: string, id?: string) =>
  config.googleApisBaseUrl + path + (id ? `/${encodeURIComponent(id)}` : '')

export const driveDownloadUrl = (fileId: string) => `${urlOf(PATHS.files, fileId)}?alt=media`

const hasStatus = (error: unknown, status: number) =>
  error instanceof HttpError && error.status === status

function nullWhenGone(error: unknown): null {
  if (hasStatus(error, 404)) return null
  throw error
}

/** As Drive tells it of an upload that is not complete. */
function receivedBytes({ headers }: HttpError): number | undefined {
  const last = /^bytes=0-(\d+)$/.exec(headers?.get('Range') ?? '')?.[1]
  return last === undefined ? undefined : Number(last) + 1
}

/** Drive gives its limits as refusals of access, too. */
function readLimit(error: unknown): never {
  const reason = hasStatus(error, 403) ? JSON.stringify((error as HttpError).body) : ''
  if (/LimitExceeded/.test(reason)) {
    throw new HttpError('Drive asks for fewer requests', 'status', 429)
  }
  if (/storageQuotaExceeded/.test(reason)) throw noRoom()
  throw error
}

function multipart(metadata: object, content: Blob) {
  const boundary = randomString(32)
  const body = new Blob([
    `--${boundary}\r\nContent-Type: application/json; charset=UTF-8\r\n\r\n`,
    JSON.stringify(metadata),
    `\r\n--${boundary}\r\nContent-Type: ${content.type}\r\n\r\n`,
    content,
    `\r\n--${boundary}--`,
  ])
  return { body, headers: { 'Content-Type': `multipart/related; boundary=${boundary}` } }
}

/** The application-data folder of one Google Drive, through its REST API. */
export class GoogleDriveClient {
  /** Bytes that a new file may have. Drive tells of it only by refusing one. */
  room = Infinity
  private readonly http = new HttpClient()
  private accessToken: Promise<string> | undefined
  private readonly freeIds: string[] = []

  constructor(
    private readonly fetchAccessToken: () => Promise<string>,
    private readonly pacing: Pacing = {},
  ) {}

  async authorization(): Promise<{ Authorization: string }> {
    this.accessToken ??= this.fetchAccessToken().catch((error: unknown) => {
      this.accessToken = undefined
      throw error
    })
    return { Authorization: `Bearer ${await this.accessToken}` }
  }

  async startPageToken(): Promise<string> {
    const reply = z.object({ startPageToken: text })
    return (await this.read(urlOf(PATHS.startPageToken), reply)).startPageToken
  }

  list(pageToken?: string) {
    const fields = `nextPageToken,files(${FILE_FIELDS})`
    const page = z.object({ files: listOf(driveFile), nextPageToken: optional(text) })
    return this.read(urlOf(PATHS.files), page, {
      query: { spaces: FOLDER, pageSize: PAGE_SIZE, pageToken, fields },
    })
  }

  async hasFiles(): Promise<boolean> {
    let pageToken: string | undefined
    do {
      const page = await this.list(pageToken)
      if (page.files.length > 0) return true
      pageToken = page.nextPageToken
    } while (pageToken)
    return false
  }

  changes(pageToken: string) {
    const page = z.object({
      changes: listOf(driveChange),
      nextPageToken: optional(text),
      newStartPageToken: optional(text),
    })
    const fields = `nextPageToken,newStartPageToken,changes(fileId,removed,file(${FILE_FIELDS}))`
    return this.read(urlOf(PATHS.changes), page, {
      query: { spaces: FOLDER, pageSize: PAGE_SIZE, pageToken, fields },
    })
  }

  /** Drive allows several files of one name. The newest is the first. */
  async findAll(name: string): Promise<DriveFile[]> {
    const q = `name = '${name.replace(/['\\]/g, '\\$&')}'`
    // Strictly: a file that is passed over would be created a second time.
    const page = z.object({ files: z.array(driveFile), nextPageToken: optional(text) })
    const fields = `nextPageToken,files(${FILE_FIELDS})`
    const query = { spaces: FOLDER, q, orderBy: 'createdTime desc', fields }
    const found: DriveFile[] = []
    let pageToken: string | undefined
    do {
      // A page can be empty without being the last.
      const reply = await this.read(urlOf(PATHS.files), page, { query: { ...query, pageToken } })
      found.push(...reply.files)
      pageToken = reply.nextPageToken
    } while (pageToken)
    return found
  }

  async find(name: string): Promise<DriveFile | undefined> {
    return (await this.findAll(name))[0]
  }

  /** Null when the file is gone. */
  readFile(id: string): Promise<Blob | null> {
    const options = { responseType: 'blob' } as const
    return this.read(driveDownloadUrl(id), z.instanceof(Blob), options).catch(nullWhenGone)
  }

  /** Null when the file is gone. */
  describe(id: string): Promise<DriveFile | null> {
    const query = { fields: FILE_FIELDS }
    return this.read(urlOf(PATHS.files, id), driveFile, { query }).catch(nullWhenGone)
  }

  /** Null when the file is gone. Drive makes a copy of at most `pixels` of some pictures. */
  async details(id: string, pixels = 0) {
    const details = z.object({
      size: optional(number),
      thumbnailLink: optional(z.string()),
      createdTime: optional(z.string()),
    })
    const file = await this.read(urlOf(PATHS.files, id), details, {
      query: { fields: 'size,thumbnailLink,createdTime' },
    }).catch(nullWhenGone)
    const reducedCopyUrl = file?.thumbnailLink?.replace(/(=s\d+)?$/, `=s${pixels}`)
    return file && { size: file.size, createdTime: file.createdTime, reducedCopyUrl }
  }

  /** Creates a file that never changes. After a create whose answer was lost, it is there already. */
  write(name: string, content: Blob, createdTime: Date): Promise<DriveFile> {
    return withRetry(async () => {
      const known = await this.find(name)
      if (known?.size === content.size) return known
      return this.upload(name, content, known, known ? {} : { createdTime })
    }, this.pacing)
  }

  /**
   * Writes the file `id`, or creates one if there is none of that name either. A file that is not
   * at the version that the content is based on stays as it is. Tells whether it was written.
   */
  writeOver(
    name: string,
    content: Blob,
    { id, version, uploadId }: { id: string; version: number; uploadId: string },
  ) {
    return withRetry(async () => {
      if (!id && content.size > this.room) throw noRoom()
      const known = (id && (await this.describe(id))) || (await this.find(name))
      const isKnown = known?.id === id && Number(known.version) === version
      if (known && !isKnown) return { file: known, isWritten: false }
      const uploadIds = [...uploadIdsOf(known), uploadId].slice(-KEPT_UPLOAD_IDS).join(' ')
      const properties = { appProperties: { uploadIds } }
      const file = await this.upload(name, content, known, properties)
      return { file, isWritten: uploadIdsOf(file).at(-1) === uploadId }
    }, this.pacing)
  }

  async delete(id: string): Promise<void> {
    const request = () => this.send(urlOf(PATHS.files, id), notRefused, { method: 'DELETE' })
    await withRetry(request, this.pacing).catch(nullWhenGone)
  }

  private async newId(): Promise<string> {
    if (this.freeIds.length === 0) {
      const reply = z.object({ ids: z.array(z.string().min(1)).min(1) })
      const query = { space: FOLDER, count: IDS_AT_ONCE }
      this.freeIds.push(...(await this.read(urlOf(PATHS.newIds), reply, { query })).ids)
    }
    return this.freeIds.shift()!
  }

  /** Replaces the `known` file, or else creates one. */
  private async upload(
    name: string,
    content: Blob,
    known: DriveFile | undefined,
    properties: object,
  ): Promise<DriveFile> {
    if (known) {
      return this.sendFile('PATCH', urlOf(PATHS.upload, known.id), properties, content)
    }
    // A browser repeats a request whose connection breaks. Drive refuses a second file of one id.
    const id = await this.newId()
    const metadata = { ...properties, id, name, parents: [FOLDER] }
    return this.sendFile('POST', urlOf(PATHS.upload), metadata, content).catch(async (error) => {
      if (isFull(error)) this.room = Math.min(this.room, content.size - 1)
      const file = hasStatus(error, 409) && (await this.describe(id))
      if (!file) throw error
      return file
    })
  }

  private async sendFile(
    method: 'POST' | 'PATCH',
    url: string,
    metadata: object,
    content: Blob,
  ): Promise<DriveFile> {
    if (content.size <= LARGEST_REQUEST) {
      const { body, headers } = multipart(metadata, content)
      const query = { uploadType: 'multipart', fields: FILE_FIELDS }
      const timeout = UPLOAD_TIMEOUT_MS
      return this.send(url, driveFile, { method, body, query, headers, timeout })
    }
    const session = await this.send(url, z.instanceof(Headers), {
      method,
      body: metadata,
      query: { uploadType: 'resumable', fields: FILE_FIELDS },
      headers: {
        'X-Upload-Content-Type': content.type,
        // A full drive refuses it before it is sent.
        'X-Upload-Content-Length': String(content.size),
      },
      responseType: 'headers',
    })
    return this.sendPieces(session.get('Location') ?? '', content)
  }

  /** After a broken connection, Drive tells how much has arrived, and the rest follows. */
  private async sendPieces(session: string, content: Blob): Promise<DriveFile> {
    const { wait = sleep } = this.pacing
    const { size } = content
    let start = 0
    let triesInVain = 0
    let isAsking = false
    while (true) {
      const end = isAsking ? 0 : Math.min(start + LARGEST_REQUEST, size)
      const range = isAsking ? '*' : `${start}-${end - 1}`
      const headers = { 'Content-Range': `bytes ${range}/${size}` }
      const body = isAsking ? undefined : content.slice(start, end)
      const timeout = UPLOAD_TIMEOUT_MS
      try {
        return await this.send(session, driveFile, { method: 'PUT', body, headers, timeout })
      } catch (error) {
        const isIncomplete = hasStatus(error, 308)
        if (++triesInVain === MAX_TRIES || !(isIncomplete || isBroken(error))) throw error
        isAsking = !isIncomplete
        if (isAsking) await wait(RETRY_DELAY_MS * triesInVain)
        else {
          const received = receivedBytes(error as HttpError) ?? end
          if (received > start) triesInVain = 0
          start = received
        }
      }
    }
  }

  private read<Reply>(url: string, reply: z.ZodType<Reply>, call?: ServiceCall): Promise<Reply> {
    return withRetry(() => this.send(url, reply, { method: 'GET', ...call }), this.pacing)
  }

  /** An access token lasts an hour, which a first sync can outlast. */
  private async send<Reply>(url: string, reply: z.ZodType<Reply>, call: ServiceCall) {
    const attempt = async () =>
      callService(url, reply, {
        client: this.http,
        timeout: REQUEST_TIMEOUT_MS,
        signal: this.pacing.signal,
        ...call,
        headers: { ...call.headers, ...(await this.authorization()) },
      }).catch(readLimit)
    return attempt().catch((error: unknown) => {
      if (!hasStatus(error, 401)) throw error
      this.accessToken = undefined
      return attempt()
    })
  }
}
