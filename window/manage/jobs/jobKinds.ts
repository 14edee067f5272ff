// What differs between the three kinds of job that the sync service runs for a drive.
import * as service from '@window/accounts/clients/jobs'
import type { MessageKey } from '@window/services/i18n'

export interface JobKind {
  icon: string
  texts: Record<'title' | 'pending' | 'empty' | 'create', MessageKey> & {
    /** Absent for a job that is started without a form. */
    submit?: MessageKey
    retained?: MessageKey
  }
  list: typeof service.listPrintJobs
  remove: typeof service.deletePrintJob
  extensionOf(job: service.SyncDriveJob): string
  /** Whether a download that was saved or cancelled is told, too. */
  reportsDownloads: boolean
  /** The message for each reason with which the service refuses to start a job. */
  refusals?: Map<string, MessageKey>
}

function refusalsOf(prefix: 'print' | 'export') {
  return new Map<string, MessageKey>([
    ['sync_drive_encrypted_invalid_passphrase', 'error.errorMessageDecryptionFail'],
    [`${prefix}_entries_count_zero`, 'error.errorMessagePrintCountZero'],
    [`${prefix}_count_limit_exceeded`, 'error.errorMessagePrintCountLimitExceeded'],
    [`${prefix}_entries_count_limit_exceeded`, 'error.errorMessagePrintEntriesCountLimitExceeded'],
  ])
}

export const printJobs: JobKind = {
  icon: 'mdi-cloud-print-outline',
  texts: {
    title: 'syncDrive.cloudPrint',
    retained: 'print.printRetained',
    pending: 'print.printingInProgress',
    empty: 'print.noPrintJobs',
    create: 'print.newPrint',
    submit: 'print.print',
  },
  list: service.listPrintJobs,
  remove: service.deletePrintJob,
  extensionOf: () => 'pdf',
  reportsDownloads: true,
  refusals: refusalsOf('print'),
}

export const exportJobs: JobKind = {
  icon: 'mdi-file-export',
  texts: {
    title: 'syncDrive.exportTo',
    retained: 'exporter.exportRetained',
    pending: 'exporter.exportingInProgress',
    empty: 'exporter.noExportJobs',
    create: 'exporter.export',
    submit: 'exporter.export',
  },
  list: service.listDocumentExports,
  remove: service.deleteDocumentExport,
  extensionOf: ({ type }) => (type === 'docx' ? 'docx' : 'epub'),
  reportsDownloads: true,
  refusals: refusalsOf('export'),
}

export const backupJobs: JobKind = {
  icon: 'mdi-archive',
  texts: {
    title: 'syncDrive.backups',
    pending: 'syncDrive.backupInProgress',
    empty: 'syncDrive.noBackups',
    create: 'syncDrive.newBackup',
  },
  list: service.listBackups,
  remove: service.deleteBackup,
  extensionOf: () => 'zip',
  reportsDownloads: false,
}
