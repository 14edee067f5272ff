/*
 * Races a system position lookup against a timer and checks the winner against a schema. A late,
 * failed or malformed answer is logged and becomes null.
 */
import type { LocationFix } from '@shared/channels/app'
import { z } from 'zod'
import type { Location } from '../../platform/desktopPlatform'

const TIME_LIMIT = 10_000
const MAXIMUM_AGE = 100_000

const locationFix = z.object({
  src: z.literal('corelocation'),
  lat: z.number().min(-90).max(90),
  lng: z.number().min(-180).max(180),
})

/** The position on macOS. Never fails, and answers within the time limit. */
export async function coreLocation(location: Location): Promise<LocationFix | null> {
  const lookup = new AbortController()
  let timer: NodeJS.Timeout | undefined
  const timeLimit = new Promise((_resolve, reject) => {
    // The third argument reaches reject as a plain string, which is why the catch block also
    // prints values that are not an Error.
    timer = setTimeout(reject, TIME_LIMIT, `Location lookup timed out after ${TIME_LIMIT}ms`)
  })
  try {
    const request = { maximumAge: MAXIMUM_AGE, timeout: TIME_LIMIT, signal: lookup.signal }
    return locationFix.parse(await Promise.race([location.currentPosition(request), timeLimit]))
  } catch (error) {
    console.error(`CoreLocation: ${error instanceof Error ? error.message : error}`)
    return null
  } finally {
    // Both steps run on success too: the timer must not linger, and the abort tells a lookup that
    // lost the race to stop.
    clearTimeout(timer)
    lookup.abort()
  }
}
