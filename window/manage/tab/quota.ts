/*
 * Turns the counts and sizes of a drive's profile into a text, a percentage and a warning colour.
 * Both exported functions read a missing number as 0 and leave the bands to `quota`, so entries
 * and storage warn at the same points.
 */
import type { SyncDriveProfile } from '@window/accounts/clients/wire'
import { t } from '@window/services/i18n'

export interface Quota {
  text: string
  percent: number
  /** The colour that warns of a limit coming near. */
  band?: 'error' | 'yellow-darken-1'
}

const SIZE_UNITS = ['B', 'kB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB']
const USED_DIGITS = { maximumSignificantDigits: 3 }
const LIMIT_DIGITS = { maximumFractionDigits: 2 }

function formatSize(bytes: number, digits: Intl.NumberFormatOptions): string {
  // For 123,456,789 bytes the logarithm is about 8.09, a third of it 2.69, and so the unit is MB.
  // Raising the size to at least 1 keeps 0 bytes from giving minus infinity.
  const magnitude = Math.floor(Math.log10(Math.max(bytes, 1)) / 3)
  const step = Math.min(magnitude, SIZE_UNITS.length - 1)
  return `${(bytes / 1000 ** step).toLocaleString(undefined, digits)} ${SIZE_UNITS[step]}`
}

function quota(used: number, limit: number, text: string): Quota {
  // Without a limit there is nothing to divide by, and the prepared text is dropped.
  if (!limit) return { text: '∞', percent: 0 }
  const percent = (used * 100) / limit
  if (percent > 85) return { text, percent, band: 'error' }
  return percent > 65 ? { text, percent, band: 'yellow-darken-1' } : { text, percent }
}

const UNKNOWN: Quota = { text: '-', percent: 0 }

export function storageQuota(profile?: SyncDriveProfile): Quota {
  if (!profile) return UNKNOWN
  const used = profile.filesStorageSize ?? 0
  const limit = profile.filesStorageSizeLimit ?? 0
  const sizes = { current: formatSize(used, USED_DIGITS), limit: formatSize(limit, LIMIT_DIGITS) }
  return quota(used, limit, t('profile.storageUsed', sizes))
}

export function entriesQuota(profile?: SyncDriveProfile): Quota {
  if (!profile) return UNKNOWN
  const used = profile.entriesCount ?? 0
  const limit = profile.entriesCountLimit ?? 0
  const counts = {
    current: used.toLocaleString(),
    limit: limit.toLocaleString(undefined, LIMIT_DIGITS),
  }
  return quota(used, limit, t('profile.entriesWritten', counts))
}
