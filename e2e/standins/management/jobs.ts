/*
 * Keeps print, export and backup jobs in memory and answers the calls that start, list and delete
 * them. The constructor registers the same three routes for each kind from one table, then the
 * theme lists and a download route. A started job is pending until `finish` stores its texts under
 * random secrets and writes their addresses into the newest job; the download route looks those
 * secrets up.
 */
import { randomUUID } from 'node:crypto'
import type { PrintJobRequest, SyncDriveJob } from '@window/accounts/clients/jobs'
import { SYNC_PATHS } from '@window/accounts/clients/paths'
import { verifyDrivePassphrase } from '@window/accounts/keys/driveKeys'
import { bytesResponse, ok, refuse } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import type { Drive } from '../journals/drive'
import type { SyncService } from '../journals/syncService'

/**
 * Read by position in `routeKind`: the path keys for starting, listing and deleting, then the body
 * field that carries the job's id in a deletion.
 */
const KINDS = {
  print: ['initiatePrintJob', 'listPrintJobs', 'deletePrintJob', 'printJobId'],
  export: [
    'initiateDocumentExport',
    'listDocumentExports',
    'deleteDocumentExport',
    'documentExportJobId',
  ],
  backup: ['initiateBackup', 'listBackups', 'deleteBackup', 'backupId'],
} as const

type Kind = keyof typeof KINDS
type JobRequest = PrintJobRequest & Pick<SyncDriveJob, 'type'>

const THEMES = [
  { id: 'default', name: 'Classic', colour: 'linen' },
  { id: 'meadow', name: 'Meadow', colour: 'darkseagreen' },
  { id: 'dusk', name: 'Dusk', colour: 'slateblue' },
]

/** The sync service's print, export and backup jobs. A job stays pending until `finish`. */
export class Jobs {
  /**
   * In order of starting, across kinds and drives; `finish` takes the last row as the newest. A
   * deletion replaces the array, so read it afresh.
   */
  all: { kind: Kind; drive: Drive; job: SyncDriveJob }[] = []
  private readonly parts = new Map<string, string>()
  private lastId = 0

  constructor(
    private readonly server: StandInServer,
    private readonly sync: SyncService,
  ) {
    for (const kind of Object.keys(KINDS) as Kind[]) this.routeKind(kind)

    const themes = THEMES.map(({ id, name, colour }) => {
      // The cover has no shapes, just a background colour. It is percent-encoded because it goes
      // into a data URL.
      const cover = `<svg xmlns="http://www.w3.org/2000/svg" style="background:${colour}"/>`
      return { id, name, url: `data:image/svg+xml,${encodeURIComponent(cover)}` }
    })
    sync.route(SYNC_PATHS.printThemes, () => ({ themes }))
    sync.route(SYNC_PATHS.epubThemes, () => ({ themes }))
    server.route('GET', /^\/job-parts\/(.+)$/, (_, [secret = '']) => {
      const content = this.parts.get(secret) ?? refuse('not_found', 404)
      return bytesResponse(Buffer.from(content), 'application/octet-stream')
    })
  }

  /** Ends the newest job with one part for each text. */
  finish(...contents: string[]): void {
    // Every text gets its own secret, and the paths keep the order of the texts.
    const paths = contents.map((content) => {
      const secret = randomUUID()
      this.parts.set(secret, content)
      return `${this.server.origin}/job-parts/${secret}`
    })
    // Changes the stored job in place, so the next listing shows it. Without a job, the fields
    // land on a throwaway object.
    Object.assign(this.all.at(-1)?.job ?? {}, { status: 'done', paths })
  }

  private routeKind(kind: Kind): void {
    const [initiate, list, remove, idField] = KINDS[kind]
    // Filters at the time of the call and compares drives by identity.
    const jobsOf = (drive: Drive) =>
      this.all.filter((row) => row.drive === drive && row.kind === kind)

    this.sync.routeDrive<JobRequest>(SYNC_PATHS[initiate], async (drive, request, { uid }) => {
      // The checks come before the counter and the list are touched: a refused request uses up no
      // id and leaves no job. A backup has no selection to check, but must come from the drive's
      // first member.
      if (kind !== 'backup') await checkSelection(kind, drive, request)
      else if (drive.members[0] !== uid) refuse('forbidden', 403)
      const { title, type } = request
      const createdAt = new Date().toISOString()
      // The counter is shared by the kinds: a first print is `print1`, and a backup after it
      // `backup2`.
      const job = { id: `${kind}${++this.lastId}`, title, type, createdAt, status: 'pending' }
      this.all.push({ kind, drive, job })
      return ok(job)
    })
    this.sync.routeDrive(SYNC_PATHS[list], (drive) => ok(jobsOf(drive).map(({ job }) => job)))
    this.sync.routeDrive<Record<string, string>>(SYNC_PATHS[remove], (drive, body) => {
      // The search is limited to this drive and kind, so a print job's id is not found by the
      // backup route.
      const found = jobsOf(drive).find(({ job }) => job.id === body[idField])
      if (!found) refuse('job_not_found', 404)
      this.all = this.all.filter((row) => row !== found)
      return ok()
    })
  }
}

async function checkSelection(kind: Kind, { encryption, entries }: Drive, request: JobRequest) {
  const { dateOfJournalStart: start, dateOfJournalEnd: end, passphrase = '' } = request
  if (encryption) {
    const { publicKey, encryptedPrivateKey } = encryption
    // Runs before the date check, so a wrong passphrase is reported even if the range is empty
    // too.
    const opens = await verifyDrivePassphrase(publicKey, encryptedPrivateKey, passphrase)
    if (!opens) refuse('sync_drive_encrypted_invalid_passphrase')
  }
  // Both ends count: a range from 10 to 20 takes entries dated 10 and 20, but not 21.
  const hasEntries = entries.all().some(({ dateOfJournal: date }) => start <= date && date <= end)
  if (!hasEntries) refuse(`${kind}_entries_count_zero`)
}
