import { config } from '@window/services/config'
import { connectAuthEmulator, indexedDBLocalPersistence, initializeAuth } from 'firebase/auth'
import { app } from './app'
import { hostPersistence } from './hostPersistence'

export {
  createUserWithEmailAndPassword,
  sendEmailVerification,
  sendPasswordResetEmail,
  signInWithCustomToken,
  signInWithEmailAndPassword,
  updateEmail,
  updatePassword,
  updateProfile,
} from 'firebase/auth'

// Not `getAuth`: its pop-up support loads a remote script.
export const auth = initializeAuth(app, {
  // The second is where earlier releases kept the user, and only read and emptied.
  persistence: [hostPersistence, indexedDBLocalPersistence],
})

const { authUrl } = config.firebaseEmulators
if (authUrl) connectAuthEmulator(auth, authUrl, { disableWarnings: true })
