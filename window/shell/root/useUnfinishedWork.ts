/*
 * Each time interrupting becomes allowed, this looks for an import left running behind the lock
 * and for a journal whose move is still recorded in the database, and opens the dialog for each.
 */
import { importBehindLock } from '@window/manage/import/importBehindLock'
import { db } from '@window/services/database'
import { whenever } from '@vueuse/core'
import type { DialogManager } from '../dialogs/dialogManager'

/** Shows work again that has gone on behind the lock, and takes up a move that the window's end cut short. */
export function useUnfinishedWork(dialogs: DialogManager, mayInterrupt: () => boolean): void {
  // The shared ref is emptied before anything is opened, so the same import is not offered twice.
  // One that has ended opens nothing.
  function showImport(): void {
    const underWay = importBehindLock.value
    importBehindLock.value = undefined
    if (!underWay || underWay.state === 'ended') return
    const { linkedAccountId, src } = underWay.target
    void dialogs.open('importer', linkedAccountId, src, underWay)
  }

  // The move is marked by movingFrom on the receiving account. A filled id there gives the source
  // 'drive', a falsy one 'default'. A move dialog already on screen is left alone.
  async function showMove(): Promise<void> {
    const into = await db.linkedAccounts
      .filter(({ movingFrom }) => movingFrom !== undefined)
      .first()
    if (!into || dialogs.isShown('moveToCloud')) return
    const linkedAccountId = into.movingFrom ?? ''
    const source = linkedAccountId ? 'drive' : 'default'
    void dialogs.open('moveToCloud', { source, linkedAccountId }, into)
  }

  whenever(mayInterrupt, () => {
    showImport()
    showMove().catch(console.error)
  })
}
