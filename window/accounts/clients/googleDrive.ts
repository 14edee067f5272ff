import { randomString } from '@shared/journal/ids'
import { config } from '@window/services/config'
import { HttpClient, HttpError, type RequestOptions } from '@window/services/http'
import { GOOGLE_DRIVE_PATHS as PATHS } from './paths'
import { REQUEST_TIMEOUT_MS, UPLOAD_TIMEOUT_MS, withRetry, type Pacing } from './requests'

const FOLDER = 'appDataFolder'
const FILE_FIELDS = 'id,name,mimeType,hasThumbnail,version'
const PAGE_SIZE = 1000
/** Drive asks for an upload session above this size. */
const MULTIPART_LIMIT = 5 * 1024 * 1024

export interface DriveFile {
  id: string
  name: string
  mimeType: string
  hasThumbnail?: boolean
  /** A 64-bit number, as text. */
  version: string
}

export interface DriveChange {
  fileId: string
  removed?: boolean
  file?: DriveFile
}

type Method = Parameters<HttpClient['request']>[0]

const urlOf = (path: string, id?: string) =>
  config.googleApisBaseUrl + path + (id ? `/${encodeURIComponent(id)}` : '')

export const driveDownloadUrl = (fileId: string) => `${urlOf(PATHS.files, fileId)}?alt=media`

const hasStatus = (error: unknown, status: number) =>
  error instanceof HttpError && error.status === status

function nullWhenGone(error: unknown): null {
  if (hasStatus(error, 404)) return null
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

function checkReceipt(file: DriveFile | undefined): DriveFile {
  if (file?.id && file.version) return file
  throw new Error('Drive did not confirm the file')
}

/** The application-data folder of one Google Drive, through its REST API. */
export class GoogleDriveClient {
  private readonly http = new HttpClient()
  private accessToken: Promise<string> | undefined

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
    const reply = await this.read<{ startPageToken?: string }>(urlOf(PATHS.startPageToken))
    if (!reply.startPageToken) throw new Error('Drive gave no page token')
    return reply.startPageToken
  }

  list(pageToken?: string) {
    const fields = `nextPageToken,files(${FILE_FIELDS})`
    return this.read<{ files: DriveFile[]; nextPageToken?: string }>(urlOf(PATHS.files), {
      query: { spaces: FOLDER, pageSize: PAGE_SIZE, pageToken, fields },
    })
  }

  changes(pageToken: string) {
    type Page = { changes: DriveChange[]; nextPageToken?: string; newStartPageToken?: string }
    const fields = `nextPageToken,newStartPageToken,changes(fileId,removed,file(${FILE_FIELDS}))`
    return this.read<Page>(urlOf(PATHS.changes), {
      query: { spaces: FOLDER, pageSize: PAGE_SIZE, pageToken, fields },
    })
  }

  /** Drive allows several files of one name; this is the newest. */
  async find(name: string): Promise<DriveFile | undefined> {
    const q = `name = '${name.replace(/['\\]/g, '\\$&')}'`
    const { files } = await this.read<{ files: DriveFile[] }>(urlOf(PATHS.files), {
      query: { spaces: FOLDER, q, orderBy: 'createdTime desc', fields: `files(${FILE_FIELDS})` },
    })
    return files[0]
  }

  /** Null when the file is gone. */
  readText(id: string): Promise<string | null> {
    return this.read<string>(driveDownloadUrl(id), { responseType: 'text' }).catch(nullWhenGone)
  }

  /** Null when the file is gone. Drive makes a copy of at most `size` pixels of some pictures. */
  async details(id: string, size: number): Promise<{ reducedCopyUrl?: string } | null> {
    const file = await this.read<{ thumbnailLink?: string }>(urlOf(PATHS.files, id), {
      query: { fields: 'thumbnailLink' },
    }).catch(nullWhenGone)
    return file && { reducedCopyUrl: file.thumbnailLink?.replace(/(=s\d+)?$/, `=s${size}`) }
  }

  /**
   * Replaces the file `id`, or else the file of that name, or else creates one. Looking for the
   * name is what keeps a create whose answer was lost from being made twice.
   */
  write(name: string, content: Blob, id?: string): Promise<DriveFile> {
    return withRetry(async () => {
      const replaced = id && (await this.upload({}, content, id).catch(nullWhenGone))
      if (replaced) return replaced
      const known = await this.find(name)
      return this.upload(known ? {} : { name, parents: [FOLDER] }, content, known?.id)
    }, this.pacing)
  }

  async delete(id: string): Promise<void> {
    const request = () => this.send('DELETE', urlOf(PATHS.files, id))
    await withRetry(request, this.pacing).catch(nullWhenGone)
  }

  private async upload(metadata: object, content: Blob, id?: string): Promise<DriveFile> {
    const method = id ? 'PATCH' : 'POST'
    const url = urlOf(PATHS.upload, id)
    const timeout = UPLOAD_TIMEOUT_MS
    if (content.size <= MULTIPART_LIMIT) {
      const { body, headers } = multipart(metadata, content)
      const query = { uploadType: 'multipart', fields: FILE_FIELDS }
      return checkReceipt(await this.send(method, url, body, { query, headers, timeout }))
    }
    const session = await this.send<Headers>(method, url, metadata, {
      query: { uploadType: 'resumable', fields: FILE_FIELDS },
      headers: { 'X-Upload-Content-Type': content.type },
      responseType: 'headers',
    })
    return checkReceipt(await this.send('PUT', session.get('Location') ?? '', content, { timeout }))
  }

  private read<T>(url: string, options?: RequestOptions): Promise<T> {
    return withRetry(() => this.send<T>('GET', url, undefined, options), this.pacing)
  }

  /** An access token lasts an hour, which a first sync can outlast. */
  private async send<T>(method: Method, url: string, body?: unknown, options?: RequestOptions) {
    const attempt = async () =>
      this.http.request<T>(method, url, body, {
        timeout: REQUEST_TIMEOUT_MS,
        signal: this.pacing.signal,
        ...options,
        headers: { ...options?.headers, ...(await this.authorization()) },
      })
    return attempt().catch((error: unknown) => {
      if (!hasStatus(error, 401)) throw error
      this.accessToken = undefined
      return attempt()
    })
  }
}
