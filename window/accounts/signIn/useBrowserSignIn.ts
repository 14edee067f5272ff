import { bridge } from '@window/services/host/bridge'
import type { MessageKey } from '@window/services/i18n'
import { ref, watch } from 'vue'
import { openSignInPage, type Provider } from '../identity/browserPages'
import { signInFailure } from '../identity/emailSignIn'
import { loadIdentity } from '../identity/identityService'

/** Outlives the lock, which falls while the user is in the browser, and loads the window anew. */
const WAITING = 'rideva_browser_sign_in'

export const isAwaitingBrowser = (): boolean => sessionStorage.getItem(WAITING) !== null

/** What the return link has brought, until the dialog is there to take it. */
const returnedToken = ref<string>()

/**
 * Any web page can send the return link, with a token of its own account, so one is taken only
 * while a sign-in that began here waits for it.
 */
export function listenForSignInReturn(): void {
  bridge.on('main->renderer:signIn', ({ customToken }) => {
    if (isAwaitingBrowser()) returnedToken.value = customToken
  })
}

/** The sign-in through the system browser. */
export function useBrowserSignIn() {
  const state = ref<'idle' | 'pending' | 'returned'>(isAwaitingBrowser() ? 'pending' : 'idle')
  const failure = ref<MessageKey>()

  function begin(provider: Provider) {
    const opened = openSignInPage(provider)
    if (opened) sessionStorage.setItem(WAITING, provider)
    state.value = opened ? 'pending' : 'idle'
    failure.value = opened ? undefined : 'error.errorMessageNoService'
  }

  function abandon() {
    sessionStorage.removeItem(WAITING)
    state.value = 'idle'
    failure.value = undefined
  }

  async function signIn(customToken: string) {
    sessionStorage.removeItem(WAITING)
    returnedToken.value = undefined
    state.value = 'returned'
    try {
      const sdk = await loadIdentity()
      await sdk.signInWithCustomToken(sdk.auth, customToken)
    } catch (error) {
      state.value = 'idle'
      failure.value = signInFailure(error)
    }
  }
  watch(returnedToken, (token) => token && void signIn(token), { immediate: true })

  return { state, failure, begin, abandon }
}
