// The sync worker. It makes one run, and the window ends it on "finished".
import { mediaAddress, type StoredMedia } from '@shared/fileAddresses'
import { JournalDatabase } from '@shared/journal/database'
import { fetchableUrl } from '@window/services/host/fetchableUrl'
import { describeFailure, noRoom, sleep } from '../../clients/requests'
import type { SyncEnvironment } from '../environment'
import { syncAllAccounts } from '../syncAllAccounts'
import type { SyncWindowMessage, SyncWorkerMessage, WorkerRequest } from './messages'

/**
 * Aborted at most once and never reset, which is enough because the worker makes a single run.
 */
const cancellation = new AbortController()
const { signal } = cancellation
/**
 * Requests by id, each kept until the window's answer or failure removes it.
 */
const unanswered = new Map<number, { resolve(val: unknown): void; reject(error: Error): void }>()
let lastBridgerId = 0
let isAwaited = false

function post(message: SyncWorkerMessage): void {
  // An upload's buffer is moved to the window rather than copied, so it is detached here after
  // posting and cannot be read again.
  self.postMessage(message, { transfer: 'data' in message ? [message.data] : [] })
}

function ask<Answer>(request: WorkerRequest): Promise<Answer> {
  const bridgerId = ++lastBridgerId
  post({ ...request, bridgerId })
  // Adding the entry after posting is in time, because a reply comes as a message event and none
  // is handled before this synchronous code ends.
  return new Promise((resolve, reject) => unanswered.set(bridgerId, { resolve, reject }))
}

/** For what can take minutes and is safe to do again. */
function untilCancelled<Result>(work: Promise<Result>): Promise<Result> {
  // Ends the waiting, not the work: what the window has begun may go on, and its late result
  // changes nothing, as this promise is already settled.
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(new Error('The run was cancelled'))
    // A signal that is already aborted fires no further event, so the listener alone would wait
    // for the work.
    if (signal.aborted) giveUp()
    signal.addEventListener('abort', giveUp)
    void work.then(resolve, reject).finally(() => signal.removeEventListener('abort', giveUp))
  })
}

/** Not through the HTTP client: a missing file must not look like a server's outage. */
async function readMedia(media: StoredMedia, room: number): Promise<ArrayBuffer> {
  const response = await fetch(fetchableUrl(mediaAddress(media)), { signal })
  if (!response.ok) throw new Error(`${media.name} is missing from the media store`)
  // The length is compared before the body is read into memory. Without the header, `Number(null)`
  // gives 0, which passes for a room of 0 or more.
  if (Number(response.headers.get('Content-Length')) > room) {
    await response.body?.cancel()
    throw noRoom()
  }
  return response.arrayBuffer()
}

const db = new JournalDatabase()
// A new database would take the place of one that the browser has lost, and the window fills again.
db.on('populate', () => {
  throw new Error('The journal is gone')
})
db.onSaved = (val) => post({ type: 'saved', val })

const environment: SyncEnvironment = {
  db,
  signal,
  isAwaited: () => isAwaited,
  readMedia,
  idToken: () => untilCancelled(ask({ type: 'idToken' })),
  uid: () => ask({ type: 'uid' }),
  isEntryOpen: () => ask({ type: 'isEntryOpen' }),
  passphrase: (val) => ask({ type: 'passphrase', val }),
  store(type, val) {
    // Other verbs are awaited to their answer even after a cancellation.
    const answer = ask({ type, val })
    const isLong = type === 'persistResource' || type === 'uploadPersistedIncomingFile'
    return isLong ? untilCancelled(answer) : answer
  },
  upload: (path, data, metadata) =>
    untilCancelled(ask({ type: 'upload', val: { path, metadata }, data })),
  wait: (milliseconds) => untilCancelled(sleep(milliseconds)),
  log: (message, isError) => post({ type: 'log', message, isError }),
  progress: (val) => post({ type: 'progress', val }),
}

/**
 * Posts "finished" after success, failure and cancellation alike, since the window ends the worker
 * only on that message or on a worker error.
 */
async function run(): Promise<void> {
  let isUnsaved = false
  try {
    await ask({ type: 'clearLog' })
    await syncAllAccounts(environment)
  } catch (error) {
    isUnsaved = true
    environment.log(`Sync: ${describeFailure(error)}`, true)
  }
  post({ type: 'finished', isUnsaved })
}

self.onmessage = ({ data: message }: MessageEvent<SyncWindowMessage>) => {
  if ('bridgerId' in message) {
    const request = unanswered.get(message.bridgerId)
    unanswered.delete(message.bridgerId)
    if (message.type === 'answer') request?.resolve(message.val)
    else request?.reject(new Error(message.val))
  } else if (message.type === 'start') {
    void run()
  } else if (message.type === 'hurry') {
    // Only a flag, which the run reads through `isAwaited` when it chooses to.
    isAwaited = true
  } else {
    cancellation.abort()
  }
}
