import { useTimeoutFn } from '@vueuse/core'
import { computed, ref } from 'vue'

const CLOSING_TRANSITION_MS = 300

/**
 * The life of a dialog that its owner mounts on demand: it hides at once, and calls `onGone` when
 * the closing transition is over. Opening it again before then cancels that, and so does `stay`.
 */
export function useDialog(onGone: () => void) {
  const isShown = ref(false)
  const removal = useTimeoutFn(onGone, CLOSING_TRANSITION_MS, { immediate: false })

  function open(): void {
    removal.stop()
    isShown.value = true
  }

  function close(): void {
    isShown.value = false
    removal.start()
  }

  /** For `v-model`, so that Escape and a click outside close in the same way. */
  const shown = computed({ get: () => isShown.value, set: (value) => (value ? open() : close()) })

  return { shown, open, close, stay: removal.stop }
}
