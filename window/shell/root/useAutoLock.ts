import { useMainStore } from '@window/services/mainStore'
import { watch, type Ref } from 'vue'

const MINUTE_MS = 60_000
const NEVER = -1

/** Locks the window once it has been without the focus for the chosen time. */
export function useAutoLock(windowFocused: Ref<boolean>, openLockScreen: () => void): void {
  const store = useMainStore()
  let timer: ReturnType<typeof setTimeout> | undefined

  function startLockTimer(minutes: number): void {
    clearTimeout(timer)
    if (minutes < 0) return
    timer = setTimeout(() => {
      if (store.passcode) openLockScreen()
    }, minutes * MINUTE_MS)
  }

  watch(windowFocused, (focused) => startLockTimer(focused ? NEVER : store.timeout))
}
