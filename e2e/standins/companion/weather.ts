/*
 * Answers the location and weather requests with fixed data, after asking `users` to authorise
 * each request.
 */
import { ok } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import { FUNCTIONS_PREFIX } from '../functionsService'
import type { Users } from '../users'

export const WEATHER_PROVIDER = 'https://weather.example/'

/** It is a clear day in the same place, wherever one asks from. */
export function routeCompanionWeather(server: StandInServer, users: Users): void {
  // Built once, when the routes are registered, so `lastUpdatedAt` keeps that time however late a
  // request comes.
  const replies = {
    '/location/proximate': { address: 'Harbour Street, Bergen' },
    '/weather/current': {
      tempDegreeC: 21.4,
      code: 'w01d',
      name: 'Clear sky',
      lastUpdatedAt: new Date().toISOString(),
      attribution: { text: 'Weather by Example', link: WEATHER_PROVIDER },
    },
  }
  for (const [path, data] of Object.entries(replies)) {
    server.route('GET', FUNCTIONS_PREFIX + path, (request) => users.authorise(request) && ok(data))
  }
}
