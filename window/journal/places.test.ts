/*
 * Checks against an in-memory IndexedDB that the known places stay right through additions, edits,
 * moves and deletions, and that areas across the antimeridian work.
 */
import 'fake-indexeddb/auto'
import { createMediaStore } from '@shared/journal/mediaStore'
import { deleteEntryV1, saveEntryV1 } from '@shared/journal/v1/entries'
import { db } from '@window/services/database'
import { expect, test } from 'vitest'
import { entryPlaces, isInside } from './places'

const files = createMediaStore(async () => true)

/**
 * Without a latitude the entry is saved with no location at all.
 */
function save(lat?: number, lng = 0): Promise<string> {
  const location = lat === undefined ? undefined : { lat, lng }
  const input = { entryDate: new Date(), text: '<p>Here</p>', tags: [], location }
  return saveEntryV1(db, '', null, input, files)
}

async function known() {
  const places = await entryPlaces.ask('')
  // Keyed by id, because changed places move to the end of the list.
  return Object.fromEntries(places.map(({ id, lat, lng }) => [id, [lat, lng]]))
}

test('the places follow every write, and hold what has one', async () => {
  const [home, equator] = [await save(48, 11), await save(0, 37)]
  await save()
  expect(await known()).toEqual({ [home]: [48, 11], [equator]: [0, 37] })

  const [away, nowhere] = [await save(-3, -60), await save()]
  expect(await known()).toEqual({ [home]: [48, 11], [equator]: [0, 37], [away]: [-3, -60] })
  await db.entriesV1.update(home, { lat: 50 })
  await db.entriesV1.update(home, { lat: 51 })
  // It gains coordinates but leaves for another journal, so it must still be missing below.
  await db.entriesV1.update(nowhere, { linkedAccountId: 'drive-1', lat: 1, lon: 1 })
  await deleteEntryV1(db, '', away, files)
  expect(await known()).toEqual({ [home]: [51, 11], [equator]: [0, 37] })
})

test('an area may span the antimeridian', () => {
  const area = { south: -20, north: -10, west: 170, east: -170 }
  // West exceeds east, so 175 passes as at least 170 and -175 as at most -170, while 0 is neither.
  // The last point fails by latitude.
  const at = (lng: number, lat = -15) => isInside({ id: 1, lat, lng }, area)
  expect([at(175), at(-175), at(0), at(175, 0)]).toEqual([true, true, false, false])
})
