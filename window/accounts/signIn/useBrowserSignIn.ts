import { useHostMessage } from '@window/services/host/bridge'
import type { MessageKey } from '@window/services/i18n'
import { ref } from 'vue'
import { openSignInPage, type Provider } from '../identity/browserPages'
import { signInFailure } from '../identity/emailSignIn'
import { loadIdentity } from '../identity/identityService'

/**
 * The sign-in through the system browser. Any web page can send the return link, with a token of
 * its own account, so one is taken only while a sign-in that began here waits for it.
 */
export function useBrowserSignIn() {
  const state = ref<'idle' | 'pending' | 'returned'>('idle')
  const failure = ref<MessageKey>()

  function begin(provider: Provider) {
    const opened = openSignInPage(provider)
    state.value = opened ? 'pending' : 'idle'
    failure.value = opened ? undefined : 'error.errorMessageNoService'
  }

  function abandon() {
    state.value = 'idle'
    failure.value = undefined
  }

  useHostMessage('main->renderer:signIn', async ({ customToken }) => {
    if (state.value !== 'pending') return
    state.value = 'returned'
    try {
      const sdk = await loadIdentity()
      await sdk.signInWithCustomToken(sdk.auth, customToken)
    } catch (error) {
      state.value = 'idle'
      failure.value = signInFailure(error)
    }
  })

  return { state, failure, begin, abandon }
}
