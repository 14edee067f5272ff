// Runs in the window.
import { JournalDatabase } from '@shared/journal/database'
import { entryDateTokens } from '@shared/journal/dates'

const TAGS = 300
const PLACES = 2_000
const HOURS_APART = 4.5
const AT_ONCE = 1_000

/**
 * Makes the journal's one entry and its photo into so many. One in four has the first tag, two in three
 * have a place around one of twenty towns, three in four a photo, and one in twenty is starred. Adds an empty second journal.
 */
export async function fillJournal(count: number): Promise<void> {
  const db = new JournalDatabase()
  const [sample] = await db.entriesV1.toArray()
  const [photo] = await db.mediaFilesV1.toArray()
  if (!sample || !photo) throw new Error('There is no entry with a photo')
  await db.linkedAccounts.add({
    ...{ id: 'second', linkedAccountId: 'drive-second', displayName: 'Second', src: 'drive' },
    ...{ emailLower: '', publicKey: '', encryptedPrivateKey: '' },
  })
  const titles = Array.from({ length: Math.min(TAGS, count) }, (_, index) => `tag ${index}`)
  const tags = titles.map((titleLower) => ({ linkedAccountId: '', titleLower }))
  const tagIds = await db.tagWordsV1.bulkAdd(tags, { allKeys: true })

  const entry = (index: number) => {
    const dateOfJournal = sample.dateOfJournal - index * HOURS_APART * 3_600_000
    const place = index % PLACES
    return {
      ...sample,
      ...entryDateTokens(dateOfJournal, sample.timezone),
      dateOfJournal,
      jId: `${dateOfJournal}-${index}`,
      tagWordIds: [tagIds[index % tagIds.length]!, ...(index % 4 === 0 ? [tagIds[0]!] : [])],
      favourite: index % 20 === 0,
      ...(index % 3 > 0 && {
        address: `Place ${place}`,
        lat: -40 + 20 * (place % 5) + place / PLACES,
        lon: -120 + 60 * (place % 4) + (place * 7) / PLACES,
      }),
    }
  }
  for (let from = 1; from < count; from += AT_ONCE) {
    const length = Math.min(AT_ONCE, count - from)
    const entries = Array.from({ length }, (_, at) => entry(from + at))
    const pictured = entries.filter((_, at) => (from + at) % 4 > 0)
    await db.entriesV1.bulkAdd(entries)
    await db.mediaFilesV1.bulkAdd(pictured.map(({ jId }) => ({ ...photo, jId, mId: `${jId}-1` })))
  }
  db.close()
}
