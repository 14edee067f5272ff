import { useMainStore } from '@window/services/mainStore'
import { http } from '@window/services/remote/http'
import { currentUser, logRefusal } from './identityService'

export const TOKEN_REFRESH_MS = 30 * 60_000

export function storeIdToken(token: string | null): void {
  const store = useMainStore()
  store.userIdToken = token
  store.userIdTokenStoredTime = token ? Date.now() : null
  store.selfTokens = {}
  http.setBearer(token)
}

/** A failure is logged and changes nothing. */
export async function refreshIdToken(): Promise<void> {
  const user = currentUser()
  const token = await user?.getIdToken(true).catch(logRefusal)
  if (token && user === currentUser()) storeIdToken(token)
}

/** A session that began offline has no token yet, which counts as an expired one. */
export async function refreshIdTokenIfExpired(): Promise<void> {
  const age = Date.now() - (useMainStore().userIdTokenStoredTime ?? 0)
  if (age > TOKEN_REFRESH_MS) await refreshIdToken()
}
