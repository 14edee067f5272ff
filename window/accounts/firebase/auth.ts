import { config } from '@window/services/config'
import { connectAuthEmulator, indexedDBLocalPersistence, initializeAuth } from 'firebase/auth'
import { app } from './app'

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
export const auth = initializeAuth(app, { persistence: indexedDBLocalPersistence })

const { authUrl } = config.firebaseEmulators
if (authUrl) connectAuthEmulator(auth, authUrl, { disableWarnings: true })
