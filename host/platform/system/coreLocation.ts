// CoreLocation needs a run loop of its own, so it is asked in a process of the system's scripting host.
import type { Location } from '../desktopPlatform'
import { runProgram } from './programs'

/**
 * The scripting host prints the value of the last expression, which is how the JSON gets out. The
 * status is an index into `names`: 2 gives "denied", 3 and 4 both give "authorized", and a number
 * past the end gives "unknown".
 */
const STATUS_SCRIPT = `ObjC.import('CoreLocation')
  const names = ['not-determined', 'restricted', 'denied', 'authorized', 'authorized']
  JSON.stringify({
    servicesEnabled: Boolean($.CLLocationManager.locationServicesEnabled),
    authorizationStatus: names[$.CLLocationManager.authorizationStatus] || 'unknown',
  })`

/**
 * Positions arrive only while the run loop turns, hence the slices of 0.1 seconds until `timeout`
 * milliseconds are over. The age of a fix is negative seconds: -3 becomes 3000, which a
 * `maximumAge` of 2000 passes over.
 */
const POSITION_SCRIPT = `ObjC.import('CoreLocation')
  function run([maximumAge, timeout]) {
    const manager = $.CLLocationManager.alloc.init
    manager.startUpdatingLocation
    for (const end = Date.now() + Number(timeout); Date.now() < end; ) {
      $.NSRunLoop.currentRunLoop.runUntilDate($.NSDate.dateWithTimeIntervalSinceNow(0.1))
      if ($.CLLocationManager.authorizationStatus == 2) throw new Error('ERROR(1): Access denied')
      const fix = manager.location
      if (fix.isNil() || -1000 * fix.timestamp.timeIntervalSinceNow > Number(maximumAge)) continue
      const [, lat, lng] = /<([-+.\\d]+),\\s*([-+.\\d]+)>/.exec(fix.description.js)
      return JSON.stringify({ src: 'corelocation', lat: Number(lat), lng: Number(lng) })
    }
    throw new Error('ERROR(3): No position in time')
  }`

async function runScript(script: string, args: number[] = [], signal?: AbortSignal) {
  // The numbers follow the script as arguments of their own and reach its `run` function as
  // strings.
  const command = ['-l', 'JavaScript', '-e', script, ...args.map(String)]
  return JSON.parse(await runProgram('osascript', command, { signal }))
}

export const coreLocation: Location = {
  status: () => runScript(STATUS_SCRIPT),
  currentPosition: ({ maximumAge, timeout, signal }) =>
    runScript(POSITION_SCRIPT, [maximumAge, timeout], signal),
}
