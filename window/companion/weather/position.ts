/*
 * Finds the user's coordinates from the session's stored position, then from the host, and outside
 * macOS also from the browser. On macOS the system's permission status is read before the attempt
 * and again after it fails, so a refusal can be told apart from a position that is merely
 * unavailable. A position that is found goes into the main store, where later calls find it.
 */
import type { LatLng } from '@shared/journal/records'
import { retrieve } from '@window/services/host/retrieve'
import { useMainStore } from '@window/services/mainStore'

/**
 * Both times are in milliseconds: wait up to 10 seconds, and accept a position up to 10 minutes
 * old.
 */
const POSITION_OPTIONS = { enableHighAccuracy: false, timeout: 10_000, maximumAge: 600_000 }

export class PositionError extends Error {
  constructor(readonly reason: 'PermissionDenied' | 'Unsupported' | 'Unavailable') {
    super(`Location: ${reason}`)
  }
}

function validLatLng(position: LatLng | null | undefined): position is LatLng {
  // `Number.isFinite` refuses NaN and also numbers given as strings.
  if (!position || ![position.lat, position.lng].every(Number.isFinite)) return false
  return Math.abs(position.lat) <= 90 && Math.abs(position.lng) <= 180
}

const isMac = () => useMainStore().platform === 'darwin'

async function readMacLocationStatus() {
  if (!isMac()) return undefined
  // A failed check is logged and gives undefined. `refuseWhenForbidden` lets that pass, while
  // `canLocateWithoutAsking` takes it as a no.
  return retrieve('macOSLocationStatus').catch((error: unknown) =>
    console.error('Unable to check macOS location status', error),
  )
}

async function refuseWhenForbidden() {
  const status = await readMacLocationStatus()
  if (!status) return
  if (!status.servicesEnabled) throw new PositionError('Unavailable')
  if (['denied', 'restricted'].includes(status.authorizationStatus)) {
    throw new PositionError('PermissionDenied')
  }
}

function browserPosition(): Promise<LatLng> {
  return new Promise((resolve, reject) => {
    // A throw inside the promise's executor rejects the promise.
    if (!navigator.geolocation) throw new PositionError('Unsupported')
    // Code 1 is the browser's denied permission; a timeout and an unavailable position share one
    // reason.
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve({ lat: coords.latitude, lng: coords.longitude }),
      ({ code }) => reject(new PositionError(code === 1 ? 'PermissionDenied' : 'Unavailable')),
      POSITION_OPTIONS,
    )
  })
}

async function findPosition(): Promise<LatLng | undefined> {
  const fix = await retrieve('location').catch((error: unknown) => {
    console.error('Unable to retrieve OS location', error)
    return null
  })
  if (validLatLng(fix)) return { lat: fix.lat, lng: fix.lng }
  // macOS has no browser fallback here: its failure is explained by the permission status or left
  // as undefined, which the caller turns into 'Unavailable'.
  if (!isMac()) return browserPosition()
  // The user may just have been asked, and have declined.
  await refuseWhenForbidden()
  return undefined
}

/** May ask the user for permission. Rejects with a `PositionError`. */
export async function resolveCurrentLocation(): Promise<LatLng> {
  const store = useMainStore()
  // This precedes the stored position, so a permission withdrawn during the session counts even
  // when a position is already known.
  await refuseWhenForbidden()
  if (validLatLng(store.sessionLatLngLocation)) return { ...store.sessionLatLngLocation }
  const position = await findPosition()
  if (!validLatLng(position)) throw new PositionError('Unavailable')
  store.sessionLatLngLocation = position
  return position
}

export async function canLocateWithoutAsking(): Promise<boolean> {
  if (isMac()) {
    const status = await readMacLocationStatus()
    return !!status && status.servicesEnabled && status.authorizationStatus === 'authorized'
  }
  // A stored position can be reused without any prompt.
  if (validLatLng(useMainStore().sessionLatLngLocation)) return true
  // A query that rejects counts as not granted, and so does a state in which the browser would
  // still ask.
  const permission = await navigator.permissions.query({ name: 'geolocation' }).catch(() => null)
  return permission?.state === 'granted'
}
