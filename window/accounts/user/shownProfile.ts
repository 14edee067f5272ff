import { isQuicklyDrawn } from '@shared/html/pictureData'
import type { SignedInUser } from '@window/services/sessionState'

/** The account's own value, else that of the last sign-in provider that has one. */
function shown(user: SignedInUser | null, field: 'displayName' | 'photoURL'): string {
  return user?.[field] || user?.providerData?.findLast((provider) => provider[field])?.[field] || ''
}

export const shownName = (user: SignedInUser | null) => shown(user, 'displayName')

export function shownPhoto(user: SignedInUser | null): string {
  const address = shown(user, 'photoURL')
  return isQuicklyDrawn(address) ? address : ''
}
