import { bridge } from '@window/services/host/bridge'
import { restart } from '@window/services/host/restart'
import { ref, watch } from 'vue'
import { accountService } from '../accountService'
import { sendUnsent } from './unsentEntries'

/**
 * The confirmed sign-out and reset. What is not on its server yet is sent first, and if that fails the
 * question comes again. The window restarts only when all of it has succeeded.
 */
export function useSignOut(onFailure: () => void) {
  const confirming = ref(false)
  const working = ref(false)
  const sending = ref(false)
  let knowsOfLoss = false

  watch(confirming, (isAsked) => {
    if (!isAsked) knowsOfLoss = false
  })

  async function signOut() {
    const isDecided = knowsOfLoss
    confirming.value = false
    if (working.value) return
    working.value = true
    try {
      sending.value = !isDecided
      const unsent = isDecided ? 0 : await sendUnsent()
      sending.value = false
      if (unsent > 0) {
        working.value = false
        confirming.value = true
        knowsOfLoss = true
        return
      }
      await accountService.signOut()
      // An open editor would hold up the restart for a journal that is gone.
      await bridge.invoke('renderer->main:handle', { key: 'setClosable', closable: true })
      restart()
    } catch (error) {
      console.error(error)
      working.value = false
      sending.value = false
      onFailure()
    }
  }

  return { confirming, working, sending, signOut }
}
