// Runs in the window, and saves through the same functions as the editor.
import type { RidevaBridge } from '@shared/channels/table'
import { JournalDatabase } from '@shared/journal/database'
import { isSecondGeneration } from '@shared/journal/generation'
import { createMediaStore } from '@shared/journal/mediaStore'
import { saveEntryV1, setFavouriteV1 } from '@shared/journal/v1/entries'
import { saveEntryV2, setFavouriteV2 } from '@shared/journal/v2/entries'
import type { SeedEntry, SeedFunction } from './seedTypes'

const bridge = (globalThis as unknown as { ridevaBridge: RidevaBridge }).ridevaBridge
const db = new JournalDatabase()
const files = createMediaStore((verb, json) => bridge.invoke(`renderer->main:${verb}`, json))

/**
 * Hands the paths to the host and gives back those it answers with, which are then attached. A
 * refusal throws, so the seeding stops before the entry is saved without its files.
 */
async function pick(filePaths: string[]): Promise<string[]> {
  const picked = await bridge.invoke('renderer->main:pickedFiles', { filePaths, filesCount: 0 })
  if (!picked.status) throw new Error(`Unable to attach ${filePaths.join(', ')}`)
  return picked.filePaths
}

async function save(journal: string, { date, media, ...fields }: SeedEntry) {
  // Fields of the entry override the defaults above them, also when they are set to undefined. The
  // entryDate comes last and is taken from date alone.
  const input = {
    type: 'html' as const,
    timezone: 'UTC',
    tags: [],
    ...fields,
    entryDate: new Date(date),
  }
  const added = media ? await pick(media) : []
  if (isSecondGeneration(journal)) {
    const id = await saveEntryV2(db, journal, null, input, files, { added })
    // The mark is set by id, so the entry has to be saved first.
    if (input.favourite) await setFavouriteV2(db, journal, id, true)
    return id
  }
  const jId = await saveEntryV1(db, journal, null, input, files, { added })
  if (input.favourite) await setFavouriteV1(db, journal, jId, true)
  return jId
}

/**
 * Entries are saved one after another, so the ids come back in the order given. One entry with
 * media takes its whole batch out of the transaction.
 */
export const seed: SeedFunction = (journal, entries) => {
  async function saveAll() {
    const ids = []
    for (const entry of entries) ids.push(await save(journal, entry))
    return ids
  }
  // One transaction is many times faster, but cannot wait for the host to move a file.
  return entries.some(({ media }) => media) ? saveAll() : db.transaction('rw', db.tables, saveAll)
}
