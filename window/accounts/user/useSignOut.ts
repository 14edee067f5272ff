import { bridge } from '@window/services/host/bridge'
import { restart } from '@window/services/host/restart'
import { ref, watch } from 'vue'
import { accountService } from '../accountService'
import { sendUnsent } from './unsentEntries'

/**
 * The confirmed sign-out and reset. What is not on its server yet is sent first, and if that fails the
 * question comes again. A second yes tries once more, since the server may be back, and then holds
 * in any case. The window restarts only when all of it has succeeded.
 */
export function useSignOut(onFailure: () => void) {
  const confirming = ref(false)
  const working = ref(false)
  const sending = ref(false)
  /** The question comes again because something could not be sent. */
  const notSent = ref(false)

  watch(confirming, (isAsked) => {
    if (!isAsked) notSent.value = false
  })

  async function signOut() {
    const isDecided = notSent.value
    confirming.value = false
    if (working.value) return
    working.value = true
    try {
      sending.value = true
      const unsent = await sendUnsent()
      sending.value = false
      if (unsent > 0 && !isDecided) {
        working.value = false
        confirming.value = true
        notSent.value = true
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

  return { confirming, notSent, working, sending, signOut }
}
