/*
 * Sends companion changes that are still unsent once the window is online, focused and signed in,
 * all at the same time. Losing and regaining the focus or the network makes the condition true
 * anew, which serves as the retry.
 */
import { useOnline, whenever } from '@vueuse/core'
import { accountService } from '@window/accounts/accountService'
import { hasUnsentChanges } from '@window/companion/core/unsentChanges'
import { useMainStore } from '@window/services/mainStore'
import type { Ref } from 'vue'

/**
 * The companion's modules are imported here on demand, so a window with nothing to send does not
 * load them for this. If either retry fails, the caller logs it.
 */
async function send(uid: string): Promise<void> {
  await accountService.waitForInit
  const [{ unsentRooms }, { unsentChoices }] = await Promise.all([
    import('@window/companion/preferences/unsentRooms'),
    import('@window/companion/books/useBooks'),
  ])
  await Promise.all([unsentRooms.retry(uid), unsentChoices.retry(uid)])
}

/** Other devices wait for them, and the companion's page may not be opened again for long. */
export function useUnsentCompanionChanges(windowFocused: Ref<boolean>): void {
  const store = useMainStore()
  const online = useOnline()
  whenever(
    () => online.value && windowFocused.value && store.user?.uid,
    (uid) => {
      if (hasUnsentChanges(uid)) void send(uid).catch(console.error)
    },
  )
}
