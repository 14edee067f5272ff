/*
 * Serves drives over the self-hosted API, using the calls it shares with the sync service. Each
 * request is authorised by drive id and token, handled on that drive, and its reply rewritten to
 * name records by `_id`. The constructor registers the routes, and they look drives up on each
 * request, so `addDrive` may be called at any time afterwards.
 */
import { randomUUID } from 'node:crypto'
import { SELF_HOSTED_PATHS, SELF_HOSTED_PREFIX } from '@window/accounts/clients/paths'
import type { FileUploadFields } from '@window/accounts/clients/wire'
import { ok, refuse, type Received } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import { Drive } from './drive'
import { driveCalls, tagPage, usageOf, type DriveRequest } from './driveCalls'

const PREFIX = '/self-hosted'

/** A server that somebody runs for themselves. */
export class SelfHostedServer {
  readonly drives = new Map<string, Drive>()
  /** By drive id. */
  readonly apiTokens = new Map<string, string>()

  constructor(private readonly server: StandInServer) {
    const { calls, changeLists } = driveCalls(server, '/self-hosted-files', this.drives)
    for (const [name, call] of calls) {
      this.route(name, (drive, request) => call(drive, request.json()))
    }
    for (const [name, list] of changeLists) {
      this.route(name, (drive, request) => {
        const start = Number(request.json<DriveRequest>().lastId ?? 0)
        const { items, position, hasMore } = list(drive, start)
        const lastId = String(position)
        // `lastId` is given even on the last page, so that the client can go on from there later;
        // `nextId` only while more follows.
        return { changes: items, lastId, nextId: hasMore ? lastId : '' }
      })
    }
    this.route('getDrive', usageOf)
    this.route('listTags', (drive, request) => tagPage(drive, request.json<DriveRequest>().lastId))
    this.route('uploadFile', async (drive, request) => {
      // Form fields arrive as text and are stored that way, so numbers among them must be
      // converted when read.
      const { entryId, file, ...fields } = Object.fromEntries(await request.form())
      const bytes = Buffer.from(await (file as File).arrayBuffer())
      return { id: drive.addFile(entryId as string, bytes, fields as FileUploadFields).id }
    })
  }

  /** A drive, and what a user types to link it. */
  addDrive() {
    const drive = new Drive(`home${this.drives.size + 1}`, 'Home server')
    const apiToken = randomUUID()
    this.drives.set(drive.id, drive)
    this.apiTokens.set(drive.id, apiToken)
    return { drive, access: { url: this.server.origin + PREFIX, syncDriveId: drive.id, apiToken } }
  }

  /**
   * The name must have a path in the table; shared calls and this server's own go through here
   * alike.
   */
  private route(
    name: keyof typeof SELF_HOSTED_PATHS,
    handler: (drive: Drive, request: Received) => unknown,
  ): void {
    const path = PREFIX + SELF_HOSTED_PREFIX + SELF_HOSTED_PATHS[name]
    this.server.route('POST', path, async (request) => {
      const reply = JSON.stringify(ok(await handler(this.authorise(request), request)))
      // Works on the parsed copy, so stored records keep their `id`. It has to be a `function`,
      // since `this` is the object that holds the key.
      return JSON.parse(reply, function (this: Record<string, unknown>, key, value) {
        // Records are named by `_id` here; a weather's numeric code is not such a name.
        if (key !== 'id' || typeof value !== 'string') return value
        // Nothing is returned, and a reviver's undefined removes the key: `id: 'entry1'` ends as
        // `_id: 'entry1'`.
        this._id = value
      })
    })
  }

  private authorise(request: Received): Drive {
    const credentials = request.headers.authorization?.match(/^Basic (.+)$/)?.[1] ?? ''
    const [id = '', token] = Buffer.from(credentials, 'base64').toString().split(':')
    const drive = this.drives.get(id)
    // The drive must exist as well, because without a token both sides of the comparison can be
    // undefined.
    return drive && token === this.apiTokens.get(id) ? drive : refuse('unauthorized', 401)
  }
}
