import { deleteDatabases } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { useMainStore } from '@window/services/mainStore'
import { mediaStorage } from './identity/cloudStorage'
import { currentUser } from './identity/identityService'
import { refreshIdToken, refreshIdTokenIfExpired } from './identity/idToken'
import * as profile from './identity/profile'
import { fetchUserClouds, signOutOfIdentity, startSession, waitForInit } from './identity/session'
import { clearZuzoFlags } from './identity/zuzoFlags'
import { endSync, requestNextSync } from './syncRunning'

/** Call it once, when the main store has booted. */
function start(): void {
  bridge.on('main->renderer:addGoogleDrive', async () => {
    if (await fetchUserClouds()) void requestNextSync()
  })
  void startSession()
}

/**
 * Deletes everything on this computer. The settings, and with them the passcode, go last: when a
 * step fails this rejects, and whatever is left of the journal is still locked.
 */
async function signOut(): Promise<void> {
  const store = useMainStore()
  const uid = store.user?.uid ?? ''
  // A run that outlived the reset would write the journal back.
  await endSync()
  await signOutOfIdentity()
  clearZuzoFlags(uid)
  const mediaDeleted = await bridge.invoke('renderer->main:handle', { key: 'reset' })
  if (mediaDeleted === false) throw new Error('The media files could not be deleted')
  await deleteDatabases()
  await store.reset()
}

/** The user's account, as the rest of the window sees it. */
export const accountService = {
  start,
  waitForInit,
  signOut,
  get currentUser() {
    return currentUser()
  },
  refreshIdToken,
  refreshIdTokenIfExpired,
  fetchUserClouds,
  reloadCurrentUser: profile.reloadCurrentUser,
  sendEmailVerification: profile.sendEmailVerification,
  updateDisplayName: profile.updateDisplayName,
  uploadAvatar: profile.uploadAvatar,
  updatePassword: profile.updatePassword,
  updateEmail: profile.updateEmail,
  uploadMediaStorageBytes2: mediaStorage.upload,
}
