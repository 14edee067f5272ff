/*
 * Runs the search against a real router and store with a fake clock, and checks where the user
 * ends up and what is left in the field. Most waits are either just short of the one-second delay
 * or far beyond it, to show that a search starts on time or not at all.
 */
import { useMainStore } from '@window/services/mainStore'
import type { SearchFilter } from '@window/services/sessionState'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { searchAddress } from './searchAddress'
import { createSearch } from './useSearch'

vi.stubGlobal('sessionStorage', { getItem: () => null, removeItem() {} })

const walking: SearchFilter = { type: 'activity', id: 3, name: 'Walking' }
const tag = (id: number, externalId?: string): SearchFilter => ({
  type: 'tag',
  id,
  externalId,
  name: 'trip',
})
/**
 * Without an argument no time passes, but pending watchers and navigations get to finish.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

async function setUp() {
  setActivePinia(createPinia())
  // One route takes every path, so that only the address matters and no page is drawn.
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page(.*)', component: {} }],
  })
  await router.push('/')
  const search = createSearch(router)
  search.searchActive.value = true
  await pass()
  return { router, route: router.currentRoute, search, store: useMainStore() }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('typing searches for the whole text one second after the last key', async () => {
  const { search, route } = await setUp()
  search.searchText.value = 'salt'
  await pass(900)
  search.searchText.value = 'salt & #pepper 100%'
  // The second text came at 900 ms and started the delay afresh. At 1800 ms nothing has been
  // launched; at 1900 ms the search goes out.
  await pass(900)
  expect(route.value.path).toBe('/search')
  await pass(100)
  expect(route.value.query.query).toBe('salt & #pepper 100%')
})

test('emptying the field leaves the search page, but takes nothing of what is typed next', async () => {
  const { search, route } = await setUp()
  const type = async (text: string) => {
    search.searchText.value = text
    if (text) search.searchActive.value = true
    await nextTick()
  }
  // Only a tick passes between these, so the move to `/` that the empty text sets off can still be
  // overtaken by the move back to `/search`. Had it arrived, the watcher of the path would have
  // emptied the field.
  await type('x')
  await type('')
  await type('s')
  await pass()
  expect([route.value.path, search.searchText.value]).toEqual(['/search', 's'])
  await type('')
  await pass()
  expect(route.value.path).toBe('/')
})

test('leaving the search empties it, and its timer does not bring the user back', async () => {
  const { search, router, route, store } = await setUp()
  search.searchText.value = 'sea'
  await pass(500)
  await router.push('/calendar')
  await pass(5000)
  expect(route.value.path).toBe('/calendar')
  expect([search.searchText.value, store.searchQuery.text]).toEqual(['', ''])
})

test('a filter alone opens the menu and waits; removing it ends the search', async () => {
  const { search, route, store } = await setUp()
  search.addSearchFilter(walking)
  // A copy has the same type and id, so it is not added twice.
  search.addSearchFilter({ ...walking })
  await pass(5000)
  expect(store.searchQuery.filters).toEqual([walking])
  expect([route.value.path, search.filterMenuOpen.value]).toEqual(['/search', true])
  search.removeSearchFilter(walking)
  await pass()
  expect(route.value.path).toBe('/')
})

test.each([[[]], [[walking]]])(
  'back from the results stays on the search page (filters: %j)',
  async (filters) => {
    const { search, route } = await setUp()
    filters.forEach(search.addSearchFilter)
    search.searchText.value = 'sea'
    await pass(1000)
    expect(route.value.path).toBe('/search/results')
    // With a filter left, emptying the text starts the timer again. The 5000 ms that follow show
    // that it was stopped.
    await search.leaveResults()
    await pass(5000)
    expect([route.value.path, search.searchText.value]).toEqual(['/search', ''])
  },
)

test("a tag's results replace an earlier search, and end with the journal", async () => {
  const { search, route, store } = await setUp()
  search.addSearchFilter(walking)
  search.searchText.value = 'sea'
  await pass(1000)
  search.showTagEntries({ id: 7, name: 'trip' })
  await pass(5000)
  expect(search.searchText.value).toBe('')
  // A launch by the timer would have added `time` to the address, so its absence shows that the
  // old words started nothing.
  expect(route.value.fullPath).toBe('/search/results?tags=7')
  expect(store.searchQuery.filters).toMatchObject([{ type: 'tag', id: 7 }])
  // As the start reads it, after a lock.
  store.selectedLinkedAccountId = 'sync-1'
  await pass()
  expect(route.value.path).toBe('/search/results')
  // Once the platform is known, a change of journal is the user's own and ends the results.
  store.platform = 'linux'
  store.selectedLinkedAccountId = ''
  await pass()
  expect(route.value.path).toBe('/')
})

// In the second row both tags share one parameter although an activity stands between them. The
// comma is encoded as `%2C`, and the colon of a local tag as `%3A`.
test.each([
  [[], false, '?&time=5'],
  [[tag(1, 'x'), walking, tag(2)], false, '?tags=1%2C2&activity=3&time=5'],
  [[tag(1, 'x'), tag(2, '')], true, '?tags=x%2Clocal%3A2&time=5'],
])('the address of %j (second generation: %s)', (filters, secondGeneration, query) => {
  expect(searchAddress({ text: '', filters }, secondGeneration, 5)).toBe(`/search/results${query}`)
})
