import type { Page } from '@playwright/test'
import type {
  EntryV1,
  EntryV2,
  LinkedAccount,
  MediaFileV1,
  MediaFileV2,
} from '@shared/journal/records'

interface Tables {
  linkedAccounts: LinkedAccount
  entriesV1: EntryV1
  entriesV2: EntryV2
  mediaFilesV1: MediaFileV1
  mediaFilesV2: MediaFileV2
}

/** Reads a table of the journal database past all of the application's code. */
export function storedRows<Name extends keyof Tables>(page: Page, table: Name) {
  return page.evaluate(async (name) => {
    const result = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error)
      })
    const opening = indexedDB.open('main')
    // An empty database in place of a lost one would be in the application's way.
    opening.onupgradeneeded = () => opening.transaction?.abort()
    const database = await result(opening)
    try {
      const rows = await result(database.transaction(name).objectStore(name).getAll())
      return rows as Tables[Name][]
    } finally {
      database.close()
    }
  }, table as string)
}

/** Links a sync drive that has no server. The editor saves only into a journal that is linked. */
export async function linkPausedDrive(page: Page, linkedAccountId: string): Promise<void> {
  const names = { id: linkedAccountId, linkedAccountId, displayName: 'Paused', emailLower: '' }
  const keys = { publicKey: '', encryptedPrivateKey: '' }
  const account: LinkedAccount = { ...names, ...keys, src: 'sync', pauseSync: true }
  await page.evaluate(async (row) => {
    const opening = indexedDB.open('main')
    await new Promise((resolve) => (opening.onsuccess = resolve))
    const writing = opening.result.transaction('linkedAccounts', 'readwrite')
    writing.objectStore('linkedAccounts').put(row)
    await new Promise((resolve) => (writing.oncomplete = resolve))
    opening.result.close()
  }, account)
  // The window does not hear of a row that it has not written itself.
  await page.reload()
}

/** Nothing is stored before `storeEntries` is called in the page. */
export function holdEntries(): Promise<void> {
  const opening = indexedDB.open('main')
  return new Promise((resolve) => {
    opening.onsuccess = () => {
      const store = opening.result.transaction('entriesV1', 'readwrite').objectStore('entriesV1')
      let held = true
      Object.assign(window, { storeEntries: () => (held = false) })
      const hold = () => (held ? (store.count().onsuccess = hold) : opening.result.close())
      hold()
      resolve()
    }
  })
}
