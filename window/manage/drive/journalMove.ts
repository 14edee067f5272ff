import type { LinkedAccount } from '@shared/journal/records'
import { EntryNotMoved, moveJournal } from '@window/accounts/moving/moveJournal'
import { endSync } from '@window/accounts/syncRunning'
import { entryDateLabel } from '@window/journal/dateLabels'
import { db } from '@window/services/database'
import { t } from '@window/services/i18n'
import { finishWhenLocked } from '@window/services/lock'
import { useMainStore } from '@window/services/mainStore'
import { ref } from 'vue'
import { showError } from '../notices'

/** How far the move under way has come. */
export const moveProgress = ref('')

let underWay: Promise<boolean> | undefined

function whereItStopped(error: unknown): string {
  if (!(error instanceof EntryNotMoved)) return moveProgress.value
  const date = entryDateLabel(error.entry, { dateStyle: 'long', timeStyle: 'short' })
  return `${date} ${moveProgress.value}`
}

async function move(source: string, target: LinkedAccount): Promise<boolean> {
  moveProgress.value = ''
  const remember = (movingFrom?: string) => db.linkedAccounts.update(target.id, { movingFrom })
  try {
    await remember(source)
    // One that hangs must not hold up the move, which checks each entry itself.
    await endSync().catch(console.error)
    await moveJournal(source, target, (moved, total) => {
      moveProgress.value = `(${moved} / ${total})`
    })
    await useMainStore().saveSelectedLinkedAccountId(target.linkedAccountId)
    await remember()
    return true
  } catch (error) {
    console.error('The journal could not be moved:', error)
    showError(`${t('error.errorMessageDefault')} ${whereItStopped(error)}`)
    await remember().catch(console.error)
    return false
  }
}

/**
 * Moves a whole journal, and answers whether that succeeded. There is one move at a time: whoever asks
 * again, since the lock has taken the dialog away, hears of the same one.
 */
export function moveInto(source: string, target: LinkedAccount): Promise<boolean> {
  underWay ??= finishWhenLocked(move(source, target)).finally(() => (underWay = undefined))
  return underWay
}
