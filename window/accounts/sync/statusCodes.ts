/** Why a run failed. `lastSyncStatus` holds one of these, after the prefix of the journal's kind. */
export const StatusCode = {
  UNKNOWN: 'DS0000',
  SIGNED_OUT: 'DS0001',
  LOCKED: 'DS0002',
  KEYS_CHANGED: 'DS0003',
  CONNECT: 'DS0004',
  PULL_DELETIONS: 'DS0010',
  SEND_DELETIONS: 'DS0011',
  INVALIDATE: 'DS0012',
  UPLOAD_ENTRY: 'DS0020',
  UPLOAD_MEDIA: 'DS0021',
  PULL_CHANGES: 'DS0030',
  READ_ENTRY: 'DS0031',
  DOWNLOAD_MEDIA: 'DS0032',
  ENTRIES_LIMIT: 'B0001',
  STORAGE_LIMIT: 'B0002',
} as const

export type StatusCode = (typeof StatusCode)[keyof typeof StatusCode]

export const STATUS_PREFIXES = { drive: '', sync: 'LCS-', self: 'LSH-' } as const

/** A failure that has a code of its own, whichever step meets it. */
export class SyncFailure extends Error {
  constructor(
    readonly code: StatusCode,
    message: string,
  ) {
    super(message)
  }
}
