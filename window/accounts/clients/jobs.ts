// The print, document-export and backup jobs that the sync service runs for a drive.
import { z } from '@shared/zodWithoutEval'
import type { HttpClient } from '@window/services/remote/http'
import { confirmed, line, optional, picture } from '@window/services/remote/replySchemas'
import { replyData, replyWith, shortList, text } from '@window/services/remote/replySchemas'
import { SYNC_PATHS } from './paths'
import { callSync } from './requests'

/**
 * One shape serves print jobs, document exports and backups alike, so the fields that not every
 * reply carries are optional.
 */
export interface SyncDriveJob {
  id: string
  title?: string
  /** "pending", "done" or "error". */
  status: string
  createdAt: string
  /** One download address for each part of the result. */
  paths?: string[]
  type?: 'epub' | 'docx'
}

export interface JobTheme {
  id: string
  name: string
  /** Of its preview picture. */
  url: string
}

interface JobRequest {
  syncDriveId: string
  title: string
  themeId: string
  timezone: string
  /** These two are ISO-8601 in UTC. */
  dateOfJournalStart: string
  dateOfJournalEnd: string
  locale?: string
  tagIds?: string[]
  passphrase?: string
}

/** The size is in millimetres. */
export interface PrintJobRequest extends JobRequest {
  width: number
  height: number
}

export interface DocumentExportRequest extends JobRequest {
  type: 'epub' | 'docx'
  author: string
}

/**
 * A name or picture that does not parse becomes an empty string, so the theme can still be chosen.
 * The id has no such fallback, because a job request sends it back as `themeId`.
 */
const themes: z.ZodType<JobTheme[]> = shortList(
  z.object({ id: text, name: line.catch(''), url: picture.catch('') }),
)

/**
 * Only the id must parse, since deleting a job depends on it. An unreadable status becomes '', so
 * code that reads it has to expect more than the three documented values.
 */
const jobs: z.ZodType<SyncDriveJob[]> = shortList(
  z.object({
    id: line,
    title: optional(line),
    status: line.catch(''),
    createdAt: line.catch(''),
    paths: optional(shortList(z.string())),
    type: optional(z.enum(['epub', 'docx'])),
  }),
)

/**
 * Sends no body, as the themes do not depend on a drive, and unwraps the list from the reply's
 * `themes` field.
 */
const themesAt = (path: string) => async (client: HttpClient) =>
  (await callSync(client, path, replyWith({ themes }))).themes

const jobsAt = (path: string) => (client: HttpClient, syncDriveId: string) =>
  callSync(client, path, replyData(jobs), { syncDriveId })

/**
 * The service names the job's id differently for each kind of job, hence the computed key: with
 * 'backupId', job "b1" of drive "d1" is sent as { syncDriveId: "d1", backupId: "b1" }.
 */
const deleterAt =
  (path: string, idField: string) => (client: HttpClient, syncDriveId: string, jobId: string) =>
    callSync(client, path, confirmed, { syncDriveId, [idField]: jobId })

export const listPrintThemes = themesAt(SYNC_PATHS.printThemes)
export const listPrintJobs = jobsAt(SYNC_PATHS.listPrintJobs)
export const deletePrintJob = deleterAt(SYNC_PATHS.deletePrintJob, 'printJobId')
/**
 * The request object is the body as it stands, so renaming a field of `PrintJobRequest` or
 * `JobRequest` changes what the service receives.
 */
export const initiatePrintJob = (client: HttpClient, request: PrintJobRequest) =>
  callSync(client, SYNC_PATHS.initiatePrintJob, confirmed, request)

export const listEpubThemes = themesAt(SYNC_PATHS.epubThemes)
export const listDocumentExports = jobsAt(SYNC_PATHS.listDocumentExports)
export const deleteDocumentExport = deleterAt(
  SYNC_PATHS.deleteDocumentExport,
  'documentExportJobId',
)
export const initiateDocumentExport = (client: HttpClient, request: DocumentExportRequest) =>
  callSync(client, SYNC_PATHS.initiateDocumentExport, confirmed, request)

export const listBackups = jobsAt(SYNC_PATHS.listBackups)
export const deleteBackup = deleterAt(SYNC_PATHS.deleteBackup, 'backupId')
/**
 * Unlike the other two kinds of job, a backup takes no theme, period or title, only the drive.
 */
export const initiateBackup = (client: HttpClient, syncDriveId: string) =>
  callSync(client, SYNC_PATHS.initiateBackup, confirmed, { syncDriveId })
