import { config } from '@window/services/config'
import {
  connectDatabaseEmulator,
  forceWebSockets,
  getDatabase,
  goOffline,
  goOnline,
  onValue,
  ref,
} from 'firebase/database'
import { app, hostAndPort } from './app'

// Long polling runs remote scripts, which the page's policy forbids.
forceWebSockets()

const database = getDatabase(app)

const { databaseUrl } = config.firebaseEmulators
if (databaseUrl) connectDatabaseEmulator(database, ...hostAndPort(databaseUrl))

const listening = new Set<() => void>()

/** For a connection that has died in silence: the client itself may take many minutes to notice. */
export function reconnect(): void {
  if (listening.size === 0) return
  goOffline(database)
  goOnline(database)
}

/** Reports the value at once and after every change, null when absent, until it is stopped. */
export function listenToValue<Value>(
  path: string,
  listener: (value: Value | null) => void,
  onRefused: (error: Error) => void,
): () => void {
  goOnline(database)
  const stop = onValue(ref(database, path), (snapshot) => listener(snapshot.val()), onRefused)
  listening.add(stop)
  return () => {
    stop()
    listening.delete(stop)
    // The connection would otherwise be kept alive for the rest of the run.
    if (listening.size === 0) goOffline(database)
  }
}
