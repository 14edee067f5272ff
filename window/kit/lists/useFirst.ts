import { computed, ref } from 'vue'

const STEP = 500

/** As much of a list as a page can draw at once, how many items are left, and what shows more. */
export function useFirst<Item>(all: () => readonly Item[]) {
  const most = ref(STEP)
  return {
    first: computed(() => all().slice(0, most.value)),
    left: computed(() => Math.max(0, all().length - most.value)),
    showMore: () => void (most.value += STEP),
  }
}
