/*
 * Ties together the search field, the filters, the store's query and the address. A change of text
 * or filters replaces the query, whose watcher decides whether to start the one-second timer, and
 * the timer pushes the address of the results. The path is watched in turn, and leaving the search
 * empties text and filters. `provideSearch` makes the one instance that `useSearch` hands to the
 * components below it.
 */
import { isSecondGeneration } from '@shared/journal/generation'
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import type { SearchableTag } from '@window/journal/entries'
import { t } from '@window/services/i18n'
import { useMainStore } from '@window/services/mainStore'
import type { SearchFilter } from '@window/services/sessionState'
import { inject, provide, ref, watch, type InjectionKey } from 'vue'
import { useRouter, type Router } from 'vue-router'
import { forgetPlaces } from '../list/readerPlaces'
import { searchAddress, tagKey } from './searchAddress'

const DEBOUNCE_MS = 1000
const KEPT_QUERY = 'rideva_search'

/**
 * The id alone would not do, as an activity and a tag may both have the id 3.
 */
const isSameFilter = (a: SearchFilter, b: SearchFilter) => a.type === b.type && a.id === b.id

/** Moves between no search, the search page and its results as the store's query changes. */
export function createSearch(router: Router) {
  const store = useMainStore()
  const searchText = ref(store.searchQuery.text)
  const searchActive = ref(Boolean(searchText.value || store.searchQuery.filters.length))
  const filterMenuOpen = ref(false)
  // Does not run until `start` is called; each further `start` begins the delay again, so only the
  // last change launches.
  const timer = useTimeoutFn(launchSearch, DEBOUNCE_MS, { immediate: false })

  const isUnder = (prefix: string) => router.currentRoute.value.path.startsWith(prefix)
  const secondGeneration = () => isSecondGeneration(store.selectedLinkedAccountId)
  const replace = (path: string) => void router.replace(path)

  function launchSearch(): void {
    const address = searchAddress(store.searchQuery, secondGeneration(), Date.now())
    forgetPlaces(router.resolve(address))
    void router.push(address)
  }

  // If the timer is still running from the last key, it launches the same search once more; the
  // results page lets a search under way go on.
  function searchNow(): void {
    filterMenuOpen.value = false
    launchSearch()
  }

  function addSearchFilter(filter: SearchFilter): void {
    const { text, filters } = store.searchQuery
    if (!filters.some((other) => isSameFilter(other, filter))) {
      store.searchQuery = { text, filters: [...filters, filter] }
    }
    // Also for a filter that was there already, and from the results: the user can choose more
    // before the search starts.
    replace('/search')
  }

  function removeSearchFilter(filter: SearchFilter): void {
    const filters = store.searchQuery.filters.filter((other) => !isSameFilter(other, filter))
    store.searchQuery = { ...store.searchQuery, filters }
    if (filters.length === 0 && !searchText.value) replace('/')
  }

  /** In place, because only a replaced query starts a search. */
  function dropFilters(): void {
    store.searchQuery.filters = []
  }

  // The text is emptied by the watcher of the path, once the path is no longer under `/search`.
  function clearSearch(): void {
    if (isUnder('/search')) replace('/')
    searchActive.value = false
    dropFilters()
  }

  /** The words of an earlier search go too: a second later they would narrow what is shown. */
  async function showOnly(filter: SearchFilter, query: Record<string, string>): Promise<void> {
    searchText.value = ''
    // Comes before `addSearchFilter`, which builds the new query from the filters it finds, so
    // that this one stands alone.
    dropFilters()
    addSearchFilter(filter)
    await router.push({ path: '/search/results', query })
    // Those that were typed since are meant.
    if (!searchText.value) timer.stop()
  }

  function showStarred(): void {
    const name = t('search.starred')
    void showOnly(
      { type: 'favourite', id: 'favourite', icon: 'mdi-star', color: 'orange', name },
      { favourite: 'true' },
    )
  }

  function showTagEntries(tag: SearchableTag): void {
    void showOnly(
      { ...tag, type: 'tag', icon: 'mdi-tag' },
      { tags: tagKey(tag, secondGeneration()) },
    )
  }

  // The filters stay. With one left, emptying the text starts the timer through the query's
  // watcher, so the timer is stopped only after the move, when that watcher has run; otherwise the
  // results would return a second later.
  async function leaveResults(): Promise<void> {
    searchText.value = ''
    await router.replace('/search')
    timer.stop()
  }

  watch(searchText, (text) => (store.searchQuery = { ...store.searchQuery, text }))

  // Compares the query object and does not look inside it, which is why the functions above make a
  // new one whenever a search may follow.
  watch(
    () => store.searchQuery,
    ({ text, filters }, previous) => {
      // Fewer filters let more entries match. Going from two filters to one on the results page
      // searches again without any text; on the search page it waits.
      const isWidened = filters.length < previous.filters.length && isUnder('/search/results')
      filterMenuOpen.value = filters.length > 0
      if (!text && filters.length === 0) {
        timer.stop()
        // On the results page the search stays open with an empty query, because `leaveResults`
        // empties the text there and goes to `/search`; closing it would lead to `/`.
        if (!isUnder('/search/results')) searchActive.value = false
      } else if (text || previous.text || isWidened) {
        // Emptied text counts as a change too, as long as a filter is left to search by.
        timer.start()
      }
    },
  )

  watch(searchActive, (active) => {
    if (active) replace('/search')
    else if (isUnder('/search')) replace('/')
  })

  watch(
    () => router.currentRoute.value.path,
    () => {
      // Moving between the search page and its results keeps everything; any other path ends the
      // search, however the user got there.
      if (isUnder('/search')) return
      timer.stop()
      searchActive.value = false
      searchText.value = ''
      // Clears text and filters in one step, without waiting for the watcher of `searchText`,
      // which would carry the old filters over.
      store.searchQuery = { text: '', filters: [] }
    },
  )

  // Tags and categories belong to one journal.
  watch(
    () => store.selectedLinkedAccountId,
    () => {
      // The start only reads which journal was chosen before.
      if (!store.platform) return
      // With its closing slash the prefix fits the results but not `/search` itself, where the
      // user may stay.
      if (isUnder('/media/categories/') || isUnder('/search/')) replace('/')
    },
  )

  return {
    searchText,
    searchActive,
    filterMenuOpen,
    searchNow,
    addSearchFilter,
    removeSearchFilter,
    clearSearch,
    showStarred,
    showTagEntries,
    leaveResults,
  }
}

type Search = ReturnType<typeof createSearch>

const searchKey: InjectionKey<Search> = Symbol('search')

export function provideSearch(): void {
  const store = useMainStore()
  // A lock loads the window anew, and leads back to the results.
  const kept = sessionStorage.getItem(KEPT_QUERY)
  // Must come before `createSearch`, which takes its first text and its open state from the
  // store's query.
  if (kept) store.searchQuery = JSON.parse(kept)
  useEventListener('pagehide', () =>
    sessionStorage.setItem(KEPT_QUERY, JSON.stringify(store.searchQuery)),
  )
  provide(searchKey, createSearch(useRouter()))
}

/** The window's one search, for the drawer and the search pages. */
export function useSearch(): Search {
  const search = inject(searchKey)
  if (!search) throw new Error('The search is used outside the root view')
  return search
}
