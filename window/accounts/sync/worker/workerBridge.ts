/*
 * Runs the window's side of a sync worker: it creates the worker, serves its requests and reports
 * its end to the owner. Each request carries an id, is answered by the owner, the main process or
 * the passphrase store, and goes back as an answer or a failure with the same id. Progress, saved
 * changes and log lines need no reply. A run ends through one path, whether the worker has
 * finished or failed.
 */
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { reportToErrorService } from '@window/services/remote/errorReporting'
import type { SyncProgress } from '@window/services/sessionState'
import { describeFailure } from '../../clients/requests'
import type { StorageUploader } from '../../clients/syncServiceDrive'
import { readPassphrase } from '../../keys/storedPassphrase'
import type { SyncWindowMessage, SyncWorkerMessage, WorkerRequest } from './messages'

/** What only the owner of a run can answer or take. */
export interface SyncWorkerOwner {
  idToken(): Promise<string | null>
  uid(): string | null
  isEntryOpen(): Promise<boolean>
  upload: StorageUploader
  progress(progress: SyncProgress): void
  /** The worker has finished, or failed. */
  onEnd(isUnsaved: boolean): void
}

async function answer(request: WorkerRequest, owner: SyncWorkerOwner): Promise<unknown> {
  switch (request.type) {
    case 'idToken':
    case 'uid':
    case 'isEntryOpen':
      // The synchronous `uid` fits in too, since the async function wraps its value in a promise.
      return owner[request.type]()
    case 'clearLog':
      return bridge.invoke('renderer->main:clearLogs', {})
    case 'passphrase':
      return readPassphrase({ passphrase: request.val })
    case 'upload':
      // The uploader's result cannot be posted to a worker.
      return void (await owner.upload(request.val.path, request.data, request.val.metadata))
    default:
      // What remains are the store verbs, whose names also complete the names of the main
      // process's channels.
      return bridge.invoke(`renderer->main:${request.type}`, request.val)
  }
}

function writeLog(message: string, isError: boolean): void {
  bridge.invoke('renderer->main:writeLog', { channel: 'sync', message }).catch(console.error)
  if (isError) reportToErrorService('sync', message)
}

export function startSyncWorker(owner: SyncWorkerOwner): Worker {
  const worker = new Worker(new URL('./syncWorker.ts', import.meta.url), { type: 'module' })
  const post = (message: SyncWindowMessage) => worker.postMessage(message)

  function end(isUnsaved = false): void {
    // The handlers go first, so that nothing can reach the owner or end the run twice after
    // `onEnd`.
    worker.onmessage = worker.onerror = null
    worker.terminate()
    owner.onEnd(isUnsaved)
  }

  worker.onerror = (event) => {
    writeLog(`Sync: The worker failed: ${event.message ?? 'it could not be loaded'}`, true)
    end()
  }
  worker.onmessage = ({ data: message }: MessageEvent<SyncWorkerMessage>) => {
    if (message.type === 'finished') return end(message.isUnsaved)
    if (message.type === 'saved') return db.onSaved(message.val)
    if (message.type === 'progress') return owner.progress(message.val)
    if (message.type === 'log') return writeLog(message.message, message.isError)
    const { bridgerId } = message
    // Not awaited, so requests overlap and a quick one may be answered before an earlier slow one;
    // the id tells the worker which is which. An error crosses as text and becomes an `Error`
    // again there.
    answer(message, owner).then(
      (val) => post({ type: 'answer', bridgerId, val }),
      (error: unknown) => post({ type: 'failure', bridgerId, val: describeFailure(error) }),
    )
  }
  // Sent once both handlers are in place. The message waits in the worker's queue until its script
  // has run.
  post({ type: 'start' })
  return worker
}

/** Tells the run that another one is wanted after it. */
export function hurrySyncWorker(worker: Worker): void {
  worker.postMessage({ type: 'hurry' } satisfies SyncWindowMessage)
}

/** The run ends when the worker reports "finished". */
export function cancelSyncWorker(worker: Worker): void {
  worker.postMessage({ type: 'cancel' } satisfies SyncWindowMessage)
}
