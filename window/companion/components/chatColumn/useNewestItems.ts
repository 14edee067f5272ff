import { computed, ref, watch } from 'vue'

const ITEMS_AT_ONCE = 60
/** Far more than a page shows. Some texts of a million letters take the browser ten seconds to lay out. */
const LETTERS_AT_ONCE = 20_000

/** Laying out a talk of a year at once would hold up the window, so older items come on request. */
export function useNewestItems<Item>(
  items: () => readonly Item[],
  lettersOf: (item: Item) => number,
) {
  const olderCount = ref(0)

  function startOfPage(end: number): number {
    const page = items().slice(Math.max(0, end - ITEMS_AT_ONCE), end)
    let letters = 0
    const first = page.findLastIndex((item) => (letters += lettersOf(item)) > LETTERS_AT_ONCE)
    return end - page.length + Math.max(0, first)
  }

  watch(
    () => items().length,
    (count, before = 0) => {
      const newest = startOfPage(count)
      // More than a page at once is a talk that has come from the service, perhaps after its reactions.
      const isLoaded = newest > before
      // Whoever reads on keeps what is shown, however long the talk goes on.
      olderCount.value = isLoaded ? newest : Math.min(olderCount.value, newest)
    },
    { immediate: true, flush: 'sync' },
  )

  return {
    newestItems: computed(() => items().slice(olderCount.value)),
    hasOlderItems: computed(() => olderCount.value > 0),
    showOlderItems() {
      olderCount.value = startOfPage(olderCount.value)
    },
  }
}
