import { JournalDatabase } from '@shared/journal/database'
import { createMediaStore } from '@shared/journal/mediaStore'
import { saveEntryV1 } from '@shared/journal/v1/entries'

const ENTRIES = 10_000
const SAMPLES = 200
const SAVES = 60
const DAY = 86_400_000

const files = createMediaStore(async () => false)

function save(db: JournalDatabase, day: number) {
  const words = Array.from({ length: 300 }, (_, index) => `word${(day * 31 + index) % 997}`)
  const input = {
    text: `<p>${words.join(' ')}</p>`,
    type: 'html' as const,
    entryDate: new Date(day * DAY),
    timezone: 'Europe/Paris',
    tags: [`mood ${day % 5}`, `place ${day % 50}`, `person ${day % 200}`],
  }
  return saveEntryV1(db, '', null, input, files)
}

/** Saves enough entries to create every tag, and repeats them further back in time. */
async function fill(db: JournalDatabase): Promise<void> {
  for (let day = 0; day < SAMPLES; day++) await save(db, day)
  const samples = await db.entriesV1.toArray()
  for (let shift = SAMPLES; shift < ENTRIES; shift += SAMPLES) {
    await db.entriesV1.bulkAdd(
      samples.map((entry) => ({
        ...entry,
        jId: `${entry.jId}${shift}`,
        dateOfJournal: entry.dateOfJournal - shift * DAY,
      })),
    )
  }
}

async function timedSave(db: JournalDatabase, day: number): Promise<number> {
  const start = performance.now()
  const jId = await save(db, day)
  const elapsed = performance.now() - start
  await db.entriesV1.delete(jId)
  return elapsed
}

/** The two journals take turns, so that a busy moment of the machine falls on both. */
export async function timeSaves(): Promise<{ full: number[]; empty: number[] }> {
  const full = new JournalDatabase('full')
  const empty = new JournalDatabase('empty')
  await fill(full)
  const times = { full: [] as number[], empty: [] as number[] }
  for (let round = 0; round < SAVES; round++) {
    // The same three tags each time: after the first round both journals have them.
    const day = ENTRIES + round * 200
    times.full.push(await timedSave(full, day))
    times.empty.push(await timedSave(empty, day))
  }
  return times
}
