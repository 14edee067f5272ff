import { isSecondGeneration, LOCAL_JOURNAL_ID } from '@shared/journal/generation'
import type { LinkedAccount } from '@shared/journal/records'
import { AppEvent, bus } from '@window/services/bus'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { isBeingWritten } from '@window/services/host/drafts'
import { t } from '@window/services/i18n'
import { useMainStore } from '@window/services/mainStore'
import type { CloudAccount } from '@window/services/sessionState'
import { ref } from 'vue'
import { findUnsent, rescueUnsent } from '../moving/rescueUnsent'
import { journalName } from './journalLook'

const holdsEntries = async ({ linkedAccountId }: LinkedAccount) =>
  (await db.entriesV2.where({ linkedAccountId }).count()) > 0

const TABLES_V1 = ['entriesV1', 'mediaFilesV1', 'tagWordsV1', 'trashesV1', 'filesToDownloadV1']
const TABLES_V2 = ['entriesV2', 'mediaFilesV2', 'tagWordsV2', 'trashesV2']

/**
 * A drive's keys may be changed or given up only while it is empty. A server that says so while
 * entries are here is not believed, and the sync then reports that the keys have changed.
 */
async function keysOf(
  { encryption, linkedAccountId }: CloudAccount,
  stored: LinkedAccount | undefined,
) {
  const { publicKey = '', encryptedPrivateKey = '' } = encryption ?? {}
  // The list may have the drive under another id, as if it had been linked anew.
  const known = stored ?? (await db.linkedAccounts.get({ linkedAccountId }))
  if (known?.publicKey && known.publicKey !== publicKey && (await holdsEntries(known))) {
    return { publicKey: known.publicKey, encryptedPrivateKey: known.encryptedPrivateKey }
  }
  return { publicKey, encryptedPrivateKey }
}

async function rowOf(
  cloud: CloudAccount,
  stored: LinkedAccount | undefined,
): Promise<LinkedAccount> {
  const { id, displayName, linkedAccountId, src, emailLower } = cloud
  const { publicKey, encryptedPrivateKey } = await keysOf(cloud, stored)
  // A passphrase that outlived its keys would keep the drive from ever being unlocked.
  const hasSameKeys =
    stored?.publicKey === publicKey && stored.encryptedPrivateKey === encryptedPrivateKey
  return {
    id,
    src: src ?? '',
    ...stored,
    displayName,
    linkedAccountId,
    emailLower: emailLower ?? '',
    publicKey,
    encryptedPrivateKey,
    passphrase: hasSameKeys ? stored.passphrase : null,
  }
}

type JournalIds = Pick<LinkedAccount, 'id' | 'linkedAccountId'>

/** Under a known id the list may have another journal, which has none of the first one's state. */
const isSameJournal = (one: JournalIds, other: JournalIds) =>
  one.id === other.id && one.linkedAccountId === other.linkedAccountId

export function storeClouds(clouds: CloudAccount[]): Promise<void> {
  return db.transaction('rw', db.linkedAccounts, db.entriesV2, async () => {
    const stored = await db.linkedAccounts.toArray()
    const rows = clouds.map((cloud) =>
      rowOf(
        cloud,
        stored.find((row) => isSameJournal(row, cloud)),
      ),
    )
    await db.linkedAccounts.bulkPut(await Promise.all(rows))
  })
}

/** An unused local journal gives way to the first linked ones. Once they have synced, it is a choice. */
async function keepSelectionValid(clouds: CloudAccount[]): Promise<void> {
  const store = useMainStore()
  const localEntries = db.entriesV1.where({ linkedAccountId: LOCAL_JOURNAL_ID })
  const synced = db.linkedAccounts.filter(({ lastSyncDate }) => Boolean(lastSyncDate))
  const keepsLocal = (await synced.count()) > 0 || (await localEntries.count()) > 0
  const selected = store.selectedLinkedAccountId
  const isListed = clouds.some(({ linkedAccountId }) => linkedAccountId === selected)
  if (selected === LOCAL_JOURNAL_ID ? keepsLocal : isListed) return
  const first = clouds.find(({ src }) => src && ['drive', 'sync', 'self'].includes(src))
  await store.saveSelectedLinkedAccountId(first?.linkedAccountId ?? LOCAL_JOURNAL_ID)
}

/** The server may have dropped the journal without this user's doing, so unsent writing is kept. */
async function unlink(account: LinkedAccount, clouds: CloudAccount[]): Promise<void> {
  const { id, linkedAccountId } = account
  const rows = await db.linkedAccounts.where({ linkedAccountId }).toArray()
  // By now the id may be another journal's.
  const deleteRow = async () => {
    if (rows.some((row) => row.id === id)) await db.linkedAccounts.delete(id)
  }
  // A row without a journal id must not take the local journal with it, nor one linked anew.
  if (!linkedAccountId || rows.some((row) => row.id !== id)) return deleteRow()

  const isV2 = isSecondGeneration(linkedAccountId)
  const hasUnsent = (await findUnsent(linkedAccountId)).length > 0
  const deleteRescuedFiles = await rescueUnsent(linkedAccountId, async () => {
    await deleteRow()
    for (const table of isV2 ? TABLES_V2 : TABLES_V1) {
      await db.table(table).where({ linkedAccountId }).delete()
    }
  })
  // Deleting its files can take minutes, in which the window would show an empty journal.
  if (useMainStore().selectedLinkedAccountId === linkedAccountId) await keepSelectionValid(clouds)
  if (hasUnsent) {
    const names = { name: journalName(account), local: journalName(undefined) }
    const message = t('error.journalUnlinked', names)
    bus.emit(AppEvent.SHOW_APP_SNACKBAR, { type: 'info', message })
  }
  await deleteRescuedFiles()
  const prefixes = [isV2 ? 'mediaFilesV2' : 'mediaFilesV1', linkedAccountId]
  const request = JSON.stringify({ baseFolder: 'userData', prefixes })
  await bridge.invoke('renderer->main:deletePersistResources', request)
}

/** The last list is applied once no entry is open: an unlinking would take the files of one of its own. */
export const waitsForEntry = ref(false)

/**
 * Makes the linked accounts match the service's list; one that could not be read whole unlinks
 * nothing. Answers false, and changes nothing, when that would delete the journals of another user.
 */
export async function reconcileLinkedAccounts(
  uid: string,
  listed: CloudAccount[],
  isComplete = true,
): Promise<boolean> {
  const store = useMainStore()
  const clouds = listed.filter(({ id }) => id)
  const rows = await db.linkedAccounts.toArray()
  const unlisted = rows.filter((row) => !clouds.some((cloud) => isSameJournal(row, cloud)))
  if (unlisted.length > 0 && uid !== store.firebaseUserUid) return false
  const isReplaced = (row: LinkedAccount) => clouds.some(({ id }) => id === row.id)
  const doomed = unlisted.filter((row) => isComplete || isReplaced(row))
  waitsForEntry.value = doomed.length > 0 && (await isBeingWritten('entry'))
  if (waitsForEntry.value) return true
  if (unlisted.length > 0) bus.emit(AppEvent.REQUEST_CANCEL_SYNC)
  await store.saveFirebaseUserUid(uid)
  await storeClouds(clouds)
  for (const row of doomed) await unlink(row, clouds)
  if (isComplete) await keepSelectionValid(clouds)
  return true
}
