import { boundedLine } from '@shared/journal/boundedLine'
import { useMainStore } from '@window/services/mainStore'
import type { User, UserInfo } from 'firebase/auth'
import { mediaStorage } from './cloudStorage'
import { currentUser, loadIdentity, logRefusal, signedInUser } from './identityService'
import { refreshIdToken } from './idToken'

function profileOf({ displayName, photoURL, email }: UserInfo) {
  return { displayName: displayName && boundedLine(displayName), photoURL, email }
}

/** Copies the shown fields only: the SDK's own record holds the tokens too. */
export async function storeUser(user: User): Promise<void> {
  if (user !== currentUser()) return
  await useMainStore().saveFirebaseUser({
    ...profileOf(user),
    uid: user.uid,
    emailVerified: user.emailVerified,
    providerData: user.providerData.map((provider) => ({
      ...profileOf(provider),
      providerId: provider.providerId,
    })),
  })
}

export async function reloadCurrentUser(): Promise<void> {
  const user = currentUser()
  if (!user) return
  const wasVerified = user.emailVerified
  await user.reload()
  // The services learn of a verified address from the token.
  if (user.emailVerified !== wasVerified) await refreshIdToken()
  await storeUser(user)
}

export async function sendEmailVerification(): Promise<void> {
  const sdk = await loadIdentity()
  await sdk.sendEmailVerification(signedInUser())
}

export async function updateDisplayName(name: string): Promise<boolean> {
  const user = currentUser()
  const displayName = name.trim()
  if (!user || !displayName) return false
  const sdk = await loadIdentity()
  await sdk.updateProfile(user, { displayName })
  await storeUser(user)
  return true
}

/** The product's services give the account its new `photoURL` some time later. */
export async function uploadAvatar(image: Blob): Promise<boolean> {
  const user = currentUser()
  if (!user) return false
  const name = `avatar-${Date.now()}.${image.type === 'image/jpeg' ? 'jpg' : 'png'}`
  const path = `from/${user.uid}/to/myself/avatars/${name}`
  await mediaStorage.upload(path, image, { contentType: image.type })
  return true
}

/** The change revokes the old token. Once it is made, a failed reload does not undo it. */
async function changeCredential(change: 'updatePassword' | 'updateEmail', value: string) {
  try {
    const sdk = await loadIdentity()
    await sdk[change](signedInUser(), value)
  } catch (error) {
    return logRefusal(error)
  }
  await refreshIdToken()
  await reloadCurrentUser().catch(logRefusal)
  return true
}

export const updatePassword = (password: string) => changeCredential('updatePassword', password)
export const updateEmail = (email: string) => changeCredential('updateEmail', email)
