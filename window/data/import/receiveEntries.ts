import type { ImportedEntry } from '@shared/channels/import'
import type { LinkedAccount } from '@shared/journal/records'
import { saveEntryV1, setFavouriteV1 } from '@shared/journal/v1/entries'
import { saveEntryV2, setFavouriteV2 } from '@shared/journal/v2/entries'
import { bridge } from '@window/services/bridge'
import { db } from '@window/services/database'
import { hostMediaStore } from '@window/services/mediaStore'
import { createTaskLimiter } from './taskLimiter'

export type ImportTarget = Pick<LinkedAccount, 'linkedAccountId' | 'src'>

/** Answers whether every media file came along. Rejects when the entry could not be saved. */
async function saveImportedEntry(
  { linkedAccountId, src }: ImportTarget,
  { entryContent, mediaFilePaths }: ImportedEntry,
): Promise<boolean> {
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
  return whole
}

/**
 * Saves, one at a time, the entries that the host sends while `request` runs. It outlives the
 * dialog: the host answers only once every entry it has sent has been acknowledged.
 */
export async function receiveEntries<Reply>(
  target: ImportTarget,
  request: () => Promise<Reply>,
  onSaved: () => void,
): Promise<Reply> {
  const saves = createTaskLimiter(1)

  async function receive(entry: ImportedEntry) {
    let saved = false
    try {
      saved = await saves.add(() => saveImportedEntry(target, entry))
      onSaved()
    } catch (error) {
      console.error('Import: an entry could not be saved:', error)
    }
    await bridge.invoke('renderer->main:acknowledgeImportEntry', { ticket: entry.ticket, saved })
  }

  const stopListening = bridge.on('main->renderer:importEntry', (entry) => void receive(entry))
  try {
    return await request()
  } finally {
    stopListening()
    await saves.done()
  }
}
