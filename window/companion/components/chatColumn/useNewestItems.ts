import { computed, ref, watch } from 'vue'

const ITEMS_AT_ONCE = 60

/** Laying out a talk of a year at once would hold up the window, so older items come on request. */
export function useNewestItems<Item>(items: () => readonly Item[]) {
  const olderCount = ref(0)

  watch(
    () => items().length,
    (count, before = 0) => {
      const beyond = Math.max(0, count - ITEMS_AT_ONCE)
      // So many at once are a talk that has come from the service, perhaps after its reactions.
      const isLoaded = count - before > ITEMS_AT_ONCE
      // Whoever reads on keeps what is shown, however long the talk goes on.
      olderCount.value = isLoaded ? beyond : Math.min(olderCount.value, beyond)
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
