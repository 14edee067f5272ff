import type { ImportedEntry, ImportOutcome } from '@shared/channels/import'
import type { LinkedAccount } from '@shared/journal/records'
import { prepareEntryV1, setFavouriteV1 } from '@shared/journal/v1/entries'
import { prepareEntryV2, setFavouriteV2 } from '@shared/journal/v2/entries'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { hostMediaStore } from '@window/services/host/mediaStore'
import { createTaskLimiter } from './taskLimiter'

export type ImportTarget = Pick<LinkedAccount, 'linkedAccountId' | 'src'>

/** Writes the rows of an entry. Rejects when it could not be saved. */
type Writer = () => Promise<ImportOutcome>

/** Most of the time goes into waiting for the disk. */
const STORED_AT_ONCE = 4

/** Stores the entry's media, for which a transaction could not wait. */
async function storeMedia(
  { linkedAccountId, src }: ImportTarget,
  { entryContent, mediaFilePaths }: ImportedEntry,
): Promise<Writer> {
  let outcome: ImportOutcome = 'whole'
  const onMoveFailed = () => (outcome = 'withoutSomeMedia')
  const files = hostMediaStore({ source: 'importer', onMoveFailed })
  const save = [linkedAccountId, null, entryContent, files, { added: mediaFilePaths }] as const

  if (src === 'sync' || src === 'self') {
    const write = await prepareEntryV2(db, ...save)
    return async () => {
      const id = await write()
      if (entryContent.favourite) await setFavouriteV2(db, linkedAccountId, id, true)
      return outcome
    }
  }
  if (src === '' || src === 'drive') {
    const write = await prepareEntryV1(db, ...save)
    return async () => {
      const jId = await write()
      if (entryContent.favourite) await setFavouriteV1(db, linkedAccountId, jId, true)
      return outcome
    }
  }
  throw new Error('This kind of journal cannot be imported into')
}

/**
 * Every commit has the open views read the journal again, so entries share one where they can.
 * When it fails they are saved singly, and the faulty one costs only itself.
 */
async function saveBatch(batch: Writer[]): Promise<ImportOutcome[]> {
  const outcomes: ImportOutcome[] = []
  try {
    await db.transaction('rw', db.tables, async () => {
      for (const write of batch) outcomes.push(await write())
    })
    return outcomes
  } catch (error) {
    if (batch.length > 1) return (await saveSingly(batch)).flat()
    console.error('Import: an entry could not be saved:', error)
    return ['failed']
  }
}

async function saveSingly(batch: Writer[]): Promise<ImportOutcome[][]> {
  const outcomes: ImportOutcome[][] = []
  for (const write of batch) outcomes.push(await saveBatch([write]))
  return outcomes
}

/** An entry that has arrived. It can be written once its media are stored. */
interface Arrival {
  ticket: number
  write?: Writer
}

/** The entries at the head that can be written. */
function takeStored(arrivals: Arrival[]) {
  const firstUnstored = arrivals.findIndex(({ write }) => !write)
  return arrivals.splice(0, firstUnstored < 0 ? arrivals.length : firstUnstored)
}

/**
 * Saves, in their order, the entries that the host sends while `request` runs. It outlives the
 * dialog: the host answers only once every entry it has sent has been acknowledged.
 */
export async function receiveEntries<Reply>(
  target: ImportTarget,
  request: () => Promise<Reply>,
  onSaved: () => void,
): Promise<Reply> {
  const stores = createTaskLimiter(STORED_AT_ONCE)
  const saves = createTaskLimiter(1)
  const arrivals: Arrival[] = []

  async function saveStored() {
    const batch = takeStored(arrivals)
    if (batch.length === 0) return
    const outcomes = await saveBatch(batch.flatMap(({ write }) => write ?? []))
    batch.forEach(({ ticket }, position) => {
      const outcome = outcomes[position] ?? 'failed'
      if (outcome !== 'failed') onSaved()
      void bridge.invoke('renderer->main:acknowledgeImportEntry', { ticket, outcome })
    })
  }

  const stopListening = bridge.on('main->renderer:importEntry', (entry) => {
    const arrival: Arrival = { ticket: entry.ticket }
    arrivals.push(arrival)
    void stores.add(async () => {
      arrival.write = await storeMedia(target, entry).catch((error) => () => Promise.reject(error))
      void saves.add(saveStored)
    })
  })
  try {
    return await request()
  } finally {
    stopListening()
    await stores.done()
    await saves.done()
  }
}
