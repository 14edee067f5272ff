import { computed, ref, watch } from 'vue'

const ITEMS_AT_ONCE = 60

/** Laying out a talk of a year at once would hold up the window, so older items come on request. */
export function useNewestItems<Item>(items: () => readonly Item[]) {
  const olderCount = ref(0)

  watch(
    () => items().length,
    (count, before) => {
      const beyond = Math.max(0, count - ITEMS_AT_ONCE)
      // Whoever reads on keeps what is shown, however much is said meanwhile.
      olderCount.value = before ? Math.min(olderCount.value, beyond) : beyond
    },
    { immediate: true, flush: 'sync' },
  )

  return {
    newestItems: computed(() => items().slice(olderCount.value)),
    hasOlderItems: computed(() => olderCount.value > 0),
    showOlderItems() {
      olderCount.value = Math.max(0, olderCount.value - ITEMS_AT_ONCE)
    },
  }
}
