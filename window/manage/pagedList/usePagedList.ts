import { describeFailure } from '@window/accounts/clients/requests'
import { computed, ref, shallowRef } from 'vue'

export interface Page<Item> {
  items: Item[]
  /** Where the next page begins; empty after the last one. */
  lastId: string
}

/** A server may send all in one page. Each takes the window a millisecond or more to draw. */
const DRAWN_AT_ONCE = 200

export function usePagedList<Item>(readPage: (lastId: string) => Promise<Page<Item>>) {
  const items = shallowRef<Item[]>([])
  const room = ref(0)
  const drawn = computed(() => items.value.slice(0, room.value))
  const cursor = ref('')
  const loading = ref(false)
  const failed = ref(false)
  let latestRead = 0

  /** Also the second try after a failure. */
  async function loadMore() {
    const hasMore = drawn.value.length < items.value.length
    room.value = drawn.value.length + DRAWN_AT_ONCE
    if (hasMore) return
    const read = ++latestRead
    loading.value = true
    failed.value = false
    const page = await readPage(cursor.value).catch((error) => {
      console.error('Reading a list:', describeFailure(error))
    })
    if (read !== latestRead) return
    loading.value = false
    failed.value = !page
    if (!page) return
    items.value = [...items.value, ...page.items]
    cursor.value = page.lastId
  }

  function reload() {
    items.value = []
    room.value = 0
    cursor.value = ''
    return loadMore()
  }

  const state = computed(() => {
    if (loading.value) return 'loading'
    if (failed.value) return 'failed'
    if (cursor.value || drawn.value.length < items.value.length) return 'partial'
    return items.value.length > 0 ? 'complete' : 'empty'
  })

  return { items, drawn, state, loadMore, reload }
}

export type PagedListState = ReturnType<typeof usePagedList>['state']['value']
