import { useLocalStorage } from '@vueuse/core'
import { computed, reactive } from 'vue'

/** With the chat closed there is nothing to read, so the companion speaks whatever was chosen. */
export function useMute(chatOpen: () => boolean) {
  const chosen = useLocalStorage('lc_zuzoMuted', false, { writeDefaults: false })

  function toggleMute() {
    if (chatOpen()) chosen.value = !chosen.value
  }

  return reactive({ muted: computed(() => chatOpen() && chosen.value), toggleMute })
}
