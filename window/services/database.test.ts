/*
 * Tests the saving of templates and places, and live queries over them, on an IndexedDB held in
 * memory. The fake is imported first, as Dexie looks up the global `indexedDB` when it is loaded.
 * The tests share one `miscDb`, so the databases are deleted before each.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import { effectScope, ref, watch } from 'vue'
import { deleteDatabases, deletePlace, miscDb, saveOfflineTemplate, savePlace } from './database'
import { useLiveQuery } from './useLiveQuery'

const home = { address: 'Home', lat: 1, lng: 2 }

beforeEach(deleteDatabases)

test('a template replaces its namesake, and a place is kept once', async () => {
  const template = { name: 'Day', contentType: 'html', updatedAt: new Date() }
  await saveOfflineTemplate({ ...template, content: 'old' })
  await saveOfflineTemplate({ ...template, content: 'new' })
  expect(await miscDb.templates.toArray()).toMatchObject([{ content: 'new' }])

  // The three saves start together. Each looks up and adds within one read-write transaction, so
  // the second `home` finds the row of the first; the third differs in `lng`, which makes 2 rows.
  await Promise.all([home, home, { ...home, lng: 3 }].map(savePlace))
  expect(await miscDb.places.count()).toBe(2)
  await deletePlace(home)
  expect(await miscDb.places.toArray()).toEqual([{ ...home, lng: 3 }])
})

test('a live query answers while rows are written all the time', async () => {
  let runs = 0
  const scope = effectScope()
  const query = async () => {
    const count = await miscDb.places.count()
    const write = () => miscDb.places.add(home)
    // Runs 0 to 4 add a row after counting, so their answers are out of date once given; later
    // runs write nothing, and the count settles at 5.
    if (runs++ < 5) await new Promise((resolve) => setTimeout(() => resolve(write())))
    return count
  }
  const count = scope.run(() => useLiveQuery(query, null))
  const seen: unknown[] = []
  scope.run(() =>
    watch(
      () => count?.value,
      (value) => seen.push(value),
      { flush: 'sync' },
    ),
  )
  await expect.poll(() => count?.value).toBe(5)
  expect(seen.length).toBeGreaterThan(1)
  scope.stop()
})

test('a live query follows writes, its sources and the deletion of the databases', async () => {
  const lat = ref(1)
  const scope = effectScope()
  const query = async () => (await miscDb.places.toArray()).filter((it) => it.lat === lat.value)
  // `lat` is read after an await, where Vue tracks nothing, so it is passed as a source.
  const places = scope.run(() => useLiveQuery(query, null, [lat]))
  const shown = () => expect.poll(() => places?.value?.length, { timeout: 20_000 })

  await savePlace(home)
  await shown().toBe(1)
  lat.value = 5
  await shown().toBe(0)
  await savePlace({ ...home, lat: 5 })
  await shown().toBe(1)
  await deleteDatabases()
  await shown().toBe(0)
  await savePlace({ ...home, lat: 5 })
  await shown().toBe(1)
  scope.stop()
})
