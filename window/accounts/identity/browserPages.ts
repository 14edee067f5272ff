import { config, isConfigured } from '@window/services/config'
import { openExternal } from '@window/services/host/openExternal'
import { useMainStore } from '@window/services/mainStore'
import { isIdentityConfigured } from './identityService'

export type Provider = 'google' | 'apple'

/** Opens a page of the product's site that ends by sending the browser back to us. */
function openReturningPage(path: string, query: Record<string, string>): boolean {
  if (!isIdentityConfigured || !isConfigured(config.websiteUrl)) return false
  const { httpPort } = useMainStore()
  const redirect = httpPort ? `http://127.0.0.1:${httpPort}/done` : 'rideva-login://done'
  return openExternal(`${config.websiteUrl}${path}?${new URLSearchParams({ ...query, redirect })}`)
}

export function openSignInPage(provider: Provider): boolean {
  return openReturningPage('/desktop/signIn', { provider })
}

/** The page has the user sign in there: an address is no place for our token. */
export function openDriveLinkPage(uid: string): boolean {
  return openReturningPage('/desktop/link', { provider: 'drive', uid })
}
