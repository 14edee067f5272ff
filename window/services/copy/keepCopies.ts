import type { RestoredJournal } from '@shared/channels/journal'
import { promiseTimeout } from '@vueuse/core'
import { Dexie, type DexieError } from 'dexie'
import { ref, shallowRef } from 'vue'
import { AppEvent, bus } from '../bus'
import { coachDb, db, miscDb } from '../database'
import { reportFatalError } from '../fatalError'
import { bridge } from '../host/bridge'
import { keepOpenDrafts } from '../host/drafts'
import { RowCopier } from './rowCopier'

/** Set when a database has to be filled again from the host's copy. */
export const restoredJournal = shallowRef<RestoredJournal>()
/** Filling it takes minutes for a long journal on a busy computer. */
export const isRestoring = ref(false)

/** Leaves the start to the timeline. */
const COMPARED_AFTER_MS = 5000

const ATTEMPTS = 5

let journalCopier: RowCopier | undefined

const events = {
  onLost(journal: RestoredJournal) {
    restoredJournal.value ??= journal
    isRestoring.value = true
    // One may be found lost after the other.
    const opening = succeeds(() => Promise.all([db.open(), coachDb.open(), miscDb.open()]))
    void opening.then(() => (isRestoring.value = false))
  },
  onRowsLost(date: number) {
    restoredJournal.value ??= { date, folder: '' }
  },
  onFailed(error: unknown) {
    console.error('The copy of the journal could not be written:', error)
    const messageKey = 'error.errorMessageCannotWrite'
    bus.emit(AppEvent.SHOW_APP_SNACKBAR, { type: 'error', messageKey })
  },
}

/**
 * The browser closes a database in which it finds damage. Opened again, that one is mended or new,
 * and is filled from the copy.
 */
export async function repeatedly<T>(step: () => Promise<T>): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await step()
    } catch (error) {
      if (attempt === ATTEMPTS) throw error
      console.warn(error)
      await promiseTimeout(attempt * 200)
    }
  }
}

const succeeds = (step: () => Promise<unknown>) =>
  repeatedly(step).then(
    () => true,
    () => false,
  )

async function tryNewDatabase(): Promise<void> {
  const trial = new Dexie('trial')
  trial.version(1).stores({ rows: '' })
  await trial.open()
  await trial.delete()
}

/** Some damage keeps the browser from opening its databases, and yet it begins no new ones. */
async function makeSureTheyOpen(): Promise<void> {
  if (await succeeds(() => indexedDB.databases())) return
  await bridge.invoke('renderer->main:setDatabasesAside', 'now')
  if (await succeeds(tryNewDatabase)) return
  // The files were not to blame.
  await bridge.invoke('renderer->main:setDatabasesAside', 'undo')
}

/** Where the browser has lost some of its files, rows without a database can keep it from being made. */
async function setAsideIfDamaged(error: DexieError): Promise<never> {
  if ([error.name, error.inner?.name].includes('NotReadableError'))
    await bridge.invoke('renderer->main:setDatabasesAside', 'atNextStart')
  throw error
}

async function settle(): Promise<void> {
  const copiers = [db, coachDb, miscDb].map((database) => new RowCopier(database, events))
  journalCopier = copiers[0]
  bridge.on('main->renderer:copyChanges', async () => {
    // On a busy computer, what was typed may not have reached the page yet.
    if (!document.hidden) await new Promise((resolve) => requestIdleCallback(resolve))
    await Promise.allSettled([keepOpenDrafts(), ...copiers.map((copier) => copier.copyChanges())])
    await bridge.invoke('renderer->main:changesAreCopied', undefined)
  })
  await makeSureTheyOpen()
  await repeatedly(() => db.open()).catch(setAsideIfDamaged)
  if (copiers[0]?.isWhole) await promiseTimeout(COMPARED_AFTER_MS)
  for (const copier of copiers) await repeatedly(() => copier.compare())
  await bridge.invoke('renderer->main:copiesAreWhole', undefined)
}

/**
 * Whether the copy has all changes of the journal. Until then, the old file of a row that moved must stay:
 * filled again from the copy, the journal would name it.
 */
export async function journalIsCopied(): Promise<boolean> {
  try {
    await journalCopier?.copyChanges()
    return true
  } catch {
    return false
  }
}

/** Call it once, before a database is first used. */
export const keepCopies = (): void => void settle().catch(reportFatalError)
