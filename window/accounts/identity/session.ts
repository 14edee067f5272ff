import { z } from '@shared/zodWithoutEval'
import { whenever } from '@vueuse/core'
import { AppEvent, bus } from '@window/services/bus'
import { config } from '@window/services/config'
import { isOpen } from '@window/services/host/drafts'
import { useMainStore } from '@window/services/mainStore'
import { http } from '@window/services/remote/http'
import { optional, replyData, text } from '@window/services/remote/replySchemas'
import type { User } from 'firebase/auth'
import { listClouds } from '../clients/clouds'
import { FUNCTIONS_PATHS } from '../clients/paths'
import { callFunctions, logFailure } from '../clients/requests'
import { reconcileLinkedAccounts, waitsForEntry } from '../journals/reconcile'
import { currentUser, isIdentityConfigured, loadIdentity, logRefusal } from './identityService'
import { refreshIdToken, storeIdToken, TOKEN_REFRESH_MS } from './idToken'
import { storeUser } from './profile'

/** Runs its tasks one after another, whether they fail or not. */
function sequence() {
  let last: Promise<unknown> = Promise.resolve()
  return <T>(task: () => Promise<T>) => {
    const result = last.then(task)
    last = result.catch(() => {})
    return result
  }
}

const inReadingOrder = sequence()
const inStateOrder = sequence()

let markKnown = () => {}

/** Settles once the first sign-in state is known and, for a user, the journals are reconciled. */
export const waitForInit = isIdentityConfigured
  ? new Promise<void>((resolve) => (markKnown = resolve))
  : Promise.resolve()

async function forgetUser(): Promise<void> {
  const store = useMainStore()
  storeIdToken(null)
  store.userClouds = null
  store.userInfo = null
  await store.saveFirebaseUser(null)
}

/** Leaves every journal on this computer as it is. */
export async function signOutOfIdentity(): Promise<void> {
  if (!isIdentityConfigured) return
  const { auth } = await loadIdentity()
  await forgetUser()
  await auth.signOut()
}

async function refuseOtherAccount(): Promise<void> {
  bus.emit(AppEvent.REQUEST_CANCEL_SYNC)
  await signOutOfIdentity()
  bus.emit(AppEvent.CANCEL_SIGN_IN)
  bus.emit(AppEvent.SHOW_APP_WHISPER, { messageKey: 'profile.accountMismatched' })
}

async function readClouds(): Promise<boolean | null> {
  const store = useMainStore()
  const user = currentUser()
  if (!user) return false
  try {
    const { clouds, isComplete } = await listClouds(http)
    if (user !== currentUser()) return false
    const isSameAccount = await reconcileLinkedAccounts(user.uid, clouds, isComplete)
    if (isSameAccount) store.userClouds = clouds
    else await refuseOtherAccount()
    return isSameAccount
  } catch (error) {
    logFailure(error)
    // What was read earlier still holds, unless it was another user's.
    if (store.user?.uid !== user.uid) store.userClouds = null
    return null
  }
}

/** One reading that has yet to begin does for all who ask: any web page can, and without end. */
let nextReading: Promise<boolean | null> | undefined

/**
 * True once `userClouds` and the linked accounts are current; false without a user or for another
 * person's account; null after a failure. An older list, applied late, would unlink a new journal.
 */
export function fetchUserClouds(): Promise<boolean | null> {
  return (nextReading ??= inReadingOrder(() => {
    nextReading = undefined
    return readClouds()
  }))
}

const userInfo = z.object({ locale: optional(text), temperatureUnit: optional(text) })

async function fetchUserInfo(): Promise<void> {
  const reply = replyData(userInfo)
  const info = await callFunctions(http, FUNCTIONS_PATHS.getUser, reply, {}).catch(logFailure)
  useMainStore().userInfo = info ?? null
}

/** The user is stored last, so that whoever watches it finds `userClouds` current. */
async function beginSession(user: User): Promise<void> {
  await refreshIdToken()
  if ((await fetchUserClouds()) === false) return
  await storeUser(user)
  void fetchUserInfo()
  if (config.isProduction) bus.emit(AppEvent.REQUEST_SYNC)
}

/** A user who is still stored did not sign out here: the service has ended the session. */
async function endSession(): Promise<void> {
  if (!useMainStore().user) return
  bus.emit(AppEvent.REQUEST_CANCEL_SYNC)
  await forgetUser()
  bus.emit(AppEvent.SHOW_APP_WHISPER, { messageKey: 'misc.credentialChange' })
}

async function renewSession(): Promise<void> {
  await refreshIdToken()
  await fetchUserClouds()
}

/** Follows the sign-in state from now on. The main store must have booted. */
export async function startSession(): Promise<void> {
  if (!isIdentityConfigured) return
  try {
    const { auth } = await loadIdentity()
    auth.onAuthStateChanged((user) => {
      inStateOrder(() => (user ? beginSession(user) : endSession()))
        .catch(logRefusal)
        .finally(markKnown)
    })
    setInterval(renewSession, TOKEN_REFRESH_MS)
    addEventListener('online', renewSession)
    whenever(() => waitsForEntry.value && !isOpen('entry'), fetchUserClouds)
  } catch (error) {
    logRefusal(error)
    markKnown()
  }
}
