/*
 * Runs the built sync worker inside the application's page and reports its duration, its log and
 * the number of entries afterwards. `runBuiltWorker` finds the script on disk, waits for the
 * application's database and hands everything to `runInWindow`. That function is sent to the
 * browser as source text, so it can use its argument and browser globals, but no import or
 * constant of this module.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from '@playwright/test'
import type { LinkedAccount } from '@shared/journal/records'
import type { SyncWorkerMessage } from '@window/accounts/sync/worker/messages'
import type { App } from '../harness'
import { projectRoot } from '../harness/installation'
import { linkedAccountOf, type Journal } from './journal'

/**
 * Crosses into the page as serialised data, so it can hold no functions.
 */
interface Run {
  script: string
  account: LinkedAccount
  answers: Record<string, string>
}

/** Runs in the window. It names no inner function, which the script runners would wrap. */
async function runInWindow({ script, account, answers }: Run) {
  // Opens whatever version exists. If the database were missing, this would create one without
  // stores, hence the wait in `runBuiltWorker`.
  const db = await new Promise<IDBDatabase>((resolve) => {
    indexedDB.open('main').onsuccess = (event) => resolve((event.target as IDBOpenDBRequest).result)
  })
  const link = db.transaction('linkedAccounts', 'readwrite')
  const accounts = link.objectStore('linkedAccounts')
  const known = accounts.get(account.id)
  // An account that is already there stays as it is, with what earlier runs stored in it.
  known.onsuccess = () => known.result ?? accounts.add(account)
  // The worker has its own connection, so the account must be committed before it starts.
  await new Promise((resolve) => (link.oncomplete = resolve))

  const log: string[] = []
  const start = performance.now()
  const worker = new Worker(script, { type: 'module' })
  worker.postMessage({ type: 'start' })
  await new Promise((resolve, reject) => {
    // Without this, a script that fails to load would leave the promise pending.
    worker.onerror = (event) => reject(new Error(event.message))
    worker.onmessage = ({ data: message }: MessageEvent<SyncWorkerMessage>) => {
      if (message.type === 'finished') resolve(undefined)
      if (message.type === 'log') log.push(message.message)
      // A message with a `bridgerId` is a question, answered by its type: `uid` gets the user's
      // uid. The others need no reply.
      if (!('bridgerId' in message)) return
      const { bridgerId, type } = message
      worker.postMessage({ type: 'answer', bridgerId, val: answers[type] })
    }
  })
  // Taken before the count, so it covers the worker's start and run alone.
  const milliseconds = performance.now() - start
  worker.terminate()

  const count = db.transaction('entriesV2').objectStore('entriesV2').count()
  await new Promise((resolve) => (count.onsuccess = resolve))
  db.close()
  return { milliseconds, log, entries: count.result }
}

/**
 * Lists the names without opening anything, so asking does not create the database.
 */
const databaseNames = async () => (await indexedDB.databases()).map(({ name }) => name)

/** Links a sync drive and runs the built worker on it once, in place of a signed-in window. */
export async function runBuiltWorker({ page }: App, { cloud, user, standIns }: Journal) {
  const assets = readdirSync(join(projectRoot, '.output/public/assets'))
  // The build puts a varying part into the file name, so it is matched by its beginning and end.
  const script = `/assets/${assets.find((name) => /^syncWorker-.*\.js$/.test(name))}`
  await expect.poll(() => page.evaluate(databaseNames), { timeout: 60_000 }).toContain('main')
  const answers = { idToken: standIns.users.issueToken(user), uid: user.uid }
  return page.evaluate(runInWindow, { script, account: linkedAccountOf(cloud), answers })
}
