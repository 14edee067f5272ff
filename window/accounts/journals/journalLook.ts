/*
 * Turns a linked account's row into what the window displays: an icon and name for the journal,
 * the time of its last sync, and the state of syncing as text and as icon. The functions only read
 * the row, and text goes through `t`, so it follows the current language.
 */
import { formatEntryDate } from '@shared/journal/dates'
import type { LinkedAccount } from '@shared/journal/records'
import { currentLocale, t } from '@window/services/i18n'
import { StatusCode } from '../sync/statusCodes'
import { isLocked } from './unlock'

const SOURCE_ICONS: Record<string, string> = {
  '': 'mdi-laptop',
  drive: 'mdi-google-drive',
  sync: 'custom:cloudSync',
  self: 'custom:selfCloudSync',
}

/**
 * Matched against the end of a status, so whatever precedes the code in it doesn't matter.
 */
const QUOTAS = [
  [StatusCode.ENTRIES_LIMIT, 'profile.entriesQuotaExceeded'],
  [StatusCode.STORAGE_LIMIT, 'profile.storageQuotaExceeded'],
] as const

export function journalIcon(src = ''): string {
  return SOURCE_ICONS[src] ?? 'mdi-cloud'
}

/** The local journal has no account. */
export function journalName(account: LinkedAccount | undefined): string {
  return account ? account.displayName || account.id : t('profile.local')
}

export function lastSyncText({ lastSyncDate }: LinkedAccount): string {
  const date = lastSyncDate
    ? formatEntryDate(currentLocale.value, lastSyncDate)
    : t('profile.never')
  return t('profile.lastSyncDate', { date })
}

/** Empty when nothing keeps the journal from syncing. */
export function syncProblemText(account: LinkedAccount): string {
  // The first reason that applies wins: a paused journal that is also locked reads as paused.
  const { pauseSync, lastSyncStatus } = account
  if (pauseSync) return t('profile.syncPaused')
  if (isLocked(account)) return t('syncDrive.decryptDesc', { name: journalName(account) })
  if (!lastSyncStatus) return ''
  const code = `${t('profile.errorCode')} ${lastSyncStatus}`
  const quota = QUOTAS.find(([ending]) => lastSyncStatus.endsWith(ending))
  return quota ? `${t(quota[1])} ${code}` : code
}

/** The properties of a `v-icon`. */
export function syncStatusIcon({ pauseSync, lastSyncStatus, lastSyncDate }: LinkedAccount) {
  // Later lines override earlier ones: an error hides a past success, and a pause replaces the
  // icon but keeps the colour, so a paused journal with an error stays red.
  let look = { icon: 'mdi-cloud-cancel-outline', color: 'grey' }
  if (lastSyncDate) look = { icon: 'mdi-cloud-check-variant-outline', color: 'green' }
  if (lastSyncStatus) look = { icon: 'mdi-cloud-alert-outline', color: 'error' }
  return pauseSync ? { ...look, icon: 'mdi-pause' } : look
}
