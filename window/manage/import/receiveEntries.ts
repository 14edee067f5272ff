import type { ImportedEntry, ImportOutcome } from '@shared/channels/import'
import type { LinkedAccount } from '@shared/journal/records'
import { saveEntryV1, setFavouriteV1 } from '@shared/journal/v1/entries'
import { saveEntryV2, setFavouriteV2 } from '@shared/journal/v2/entries'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { hostMediaStore } from '@window/services/host/mediaStore'
import { createTaskLimiter } from './taskLimiter'

export type ImportTarget = Pick<LinkedAccount, 'linkedAccountId' | 'src'>

/** Rejects when the entry could not be saved. */
async function saveImportedEntry(
  { linkedAccountId, src }: ImportTarget,
  { entryContent, mediaFilePaths }: ImportedEntry,
): Promise<ImportOutcome> {
  let whole = true
  const files = hostMediaStore({ source: 'importer', onMoveFailed: () => (whole = false) })
  const media = { added: mediaFilePaths }

  if (src === 'sync' || src === 'self') {
    const id = await saveEntryV2(db, linkedAccountId, null, entryContent, files, media)
    if (entryContent.favourite) await setFavouriteV2(db, linkedAccountId, id, true)
  } else if (src === '' || src === 'drive') {
    const jId = await saveEntryV1(db, linkedAccountId, null, entryContent, files, media)
    if (entryContent.favourite) await setFavouriteV1(db, linkedAccountId, jId, true)
  } else {
    throw new Error('This kind of journal cannot be imported into')
  }
  return whole ? 'whole' : 'withoutSomeMedia'
}

function saveAlone(target: ImportTarget, entry: ImportedEntry): Promise<ImportOutcome> {
  return saveImportedEntry(target, entry).catch((error) => {
    console.error('Import: an entry could not be saved:', error)
    return 'failed'
  })
}

/**
 * Every commit has the open views read the journal again, so entries share one where they can.
 * When it fails they are saved singly, and the faulty one costs only itself.
 */
async function saveBatch(target: ImportTarget, batch: ImportedEntry[]): Promise<ImportOutcome[]> {
  async function inTurn(save: typeof saveAlone) {
    const outcomes: ImportOutcome[] = []
    for (const entry of batch) outcomes.push(await save(target, entry))
    return outcomes
  }
  if (batch.length < 2) return inTurn(saveAlone)
  return db
    .transaction('rw', db.tables, async () => inTurn(saveImportedEntry))
    .catch(() => inTurn(saveAlone))
}

/** An entry with media goes alone: a transaction cannot wait for the host to move files. */
function takeBatch(waiting: ImportedEntry[]): ImportedEntry[] {
  const firstWithMedia = waiting.findIndex(({ mediaFilePaths }) => mediaFilePaths.length > 0)
  return waiting.splice(0, firstWithMedia < 0 ? waiting.length : Math.max(firstWithMedia, 1))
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
  const saves = createTaskLimiter(1)
  const waiting: ImportedEntry[] = []

  async function saveWaiting() {
    const batch = takeBatch(waiting)
    const outcomes = await saveBatch(target, batch)
    batch.forEach(({ ticket }, position) => {
      const outcome = outcomes[position] ?? 'failed'
      if (outcome !== 'failed') onSaved()
      void bridge.invoke('renderer->main:acknowledgeImportEntry', { ticket, outcome })
    })
  }

  const stopListening = bridge.on('main->renderer:importEntry', (entry) => {
    waiting.push(entry)
    void saves.add(saveWaiting)
  })
  try {
    return await request()
  } finally {
    stopListening()
    await saves.done()
  }
}
