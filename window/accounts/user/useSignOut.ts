import { bridge } from '@window/services/host/bridge'
import { restart } from '@window/services/host/restart'
import { ref } from 'vue'
import { accountService } from '../accountService'

/** The confirmed sign-out and reset. The window restarts only when all of it has succeeded. */
export function useSignOut(onFailure: () => void) {
  const confirming = ref(false)
  const working = ref(false)

  async function signOut() {
    confirming.value = false
    if (working.value) return
    working.value = true
    try {
      await accountService.signOut()
      // An open editor would hold up the restart for a journal that is gone.
      await bridge.invoke('renderer->main:handle', { key: 'setClosable', closable: true })
      restart()
    } catch (error) {
      console.error(error)
      working.value = false
      onFailure()
    }
  }

  return { confirming, working, signOut }
}
