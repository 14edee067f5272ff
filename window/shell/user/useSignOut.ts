import { accountService } from '@window/accounts/accountService'
import { ref } from 'vue'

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
      location.assign('/')
    } catch (error) {
      console.error(error)
      working.value = false
      onFailure()
    }
  }

  return { confirming, working, signOut }
}
