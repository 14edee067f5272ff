import { db } from '@window/services/database'
import { reportFatalError } from '@window/services/fatalError'
import { bridge, useHostMessage } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import type { DialogManager } from '../dialogs/dialogManager'

/** Tells the user that the browser has lost the journal, or that the host has brought it back. */
export function useJournalLoss(dialogs: DialogManager): void {
  useHostMessage('main->renderer:journalRestored', (journal) => {
    void dialogs.open('restoredJournal', journal)
  })

  db.onBegin = async (refused) => {
    if (!refused && !(await bridge.invoke('renderer->main:isJournalLost', undefined))) return
    reportFatalError(new Error(t('error.journalLost')))
    // Whatever went into the new one would be gone at the next start, when the journal comes back.
    await db.delete()
  }
}
