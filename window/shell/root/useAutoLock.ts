import { useMainStore } from '@window/services/mainStore'
import { onScopeDispose, watch } from 'vue'

const MINUTE_MS = 60_000
const CHECK_MS = 1000

/** The wall's clock goes on while the computer sleeps; the other cannot be set back. */
const readClocks = () => [Date.now(), performance.now()] as const

/** Locks the window once it has been without the focus, or asleep, for the chosen time. */
export function useAutoLock(inUse: () => boolean, lock: () => void): void {
  const store = useMainStore()
  let lastUse = readClocks()

  function check(): void {
    const [wall, running] = readClocks()
    const minutesAway = Math.max(wall - lastUse[0], running - lastUse[1]) / MINUTE_MS
    if (store.passcode && store.timeout >= 0 && minutesAway >= store.timeout) lock()
    if (inUse()) lastUse = [wall, running]
  }

  const timer = setInterval(check, CHECK_MS)
  onScopeDispose(() => clearInterval(timer))
  // The time counts from the moment itself, not from the check before it.
  watch(inUse, () => {
    check()
    lastUse = readClocks()
  })
}
