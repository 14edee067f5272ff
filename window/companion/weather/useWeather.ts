/*
 * Loads the weather and the place name at the user's position, and keeps them for display and for
 * the conversation's context. Refreshes that overlap share one promise, and a counter marks each
 * load so that `forget` can make a running one outdated. The quiet refresh takes the same path,
 * but only when the last success is at least ten minutes old and no prompt is needed. Building a
 * context starts such a refresh and answers at once from what is stored.
 */
import type { LatLng } from '@shared/journal/records'
import { config } from '@window/services/config'
import { t } from '@window/services/i18n'
import { onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { replyWith } from '@window/services/remote/replySchemas'
import { systemTimeZone, type ZuzoConversationContext } from '../conversation/context'
import { callAsUser } from '../core/functionsClient'
import { companionLocale } from '../core/locale'
import { errorNotice } from '../core/notices'
import { createCounter, type IsCurrent } from '../core/scope'
import type { Drive } from '../core/useDrive'
import { canLocateWithoutAsking, PositionError, resolveCurrentLocation } from './position'
import { checkPlaceName, checkWeather, type WeatherNow } from './weatherRecord'

const FRESH_FOR_MS = 600_000

async function readAt(path: string, { lat, lng }: LatLng): Promise<unknown> {
  const query = { latitude: lat, longitude: lng }
  const call = { method: 'GET', query, timeout: 10_000 } as const
  return (await callAsUser(path, replyWith({}), call)).data
}

function fetchLocationName(position: LatLng): Promise<string | undefined> {
  // A failed lookup gives undefined, so the weather still loads without a place name.
  return readAt('/location/proximate', position).then(checkPlaceName, () => undefined)
}

function weatherErrorText(error: unknown): string {
  // The reason is part of the key, so each one needs its own text, such as
  // `zuzo.weather.locationUnsupported`.
  if (error instanceof PositionError) return t(`zuzo.weather.location${error.reason}`)
  return t('zuzo.weather.loadError')
}

/** The weather where the user is, for the stage and for the conversation's context. */
export function useWeather(drive: Drive) {
  const now = shallowRef<WeatherNow & LatLng>()
  const loading = ref(false)
  const loads = createCounter()
  let location: ZuzoConversationContext['location']
  // At 0 the age check sees a very old result, so the first quiet refresh is not held back.
  let receivedAt = 0
  let inFlight: Promise<void> | undefined

  async function loadCurrentWeather(isCurrent: IsCurrent) {
    const position = await resolveCurrentLocation()
    // `forget` may have run while the position was being found, and then no request should be sent
    // for it.
    if (!isCurrent()) return
    const [weather, name] = await Promise.all([
      readAt('/weather/current', position),
      fetchLocationName(position),
    ])
    // Checked again after the requests, or a late reply would refill what `forget` has cleared.
    if (!isCurrent()) return
    location = { ...position, name: name || undefined }
    now.value = { ...checkWeather(weather, config.weatherProviderUrl), ...position }
    receivedAt = Date.now()
  }

  async function load(showErrors: boolean) {
    const isCurrent = loads.next()
    loading.value = true
    // Errors end here, so those who share the promise need not handle them. An outdated load shows
    // no notice.
    await loadCurrentWeather(isCurrent).catch((error: unknown) => {
      if (showErrors && isCurrent()) errorNotice(weatherErrorText(error))
    })
    // An outdated load must leave these fields alone, because a newer load may already be using
    // them.
    if (!isCurrent()) return
    loading.value = false
    inFlight = undefined
  }

  async function refreshWeather(showErrors: boolean) {
    // A call during a load joins it, and the `showErrors` of the call that began the load applies.
    if (drive.uid) await (inFlight ??= load(showErrors))
    else if (showErrors) errorNotice(t('zuzo.errors.authRequired'))
  }

  /** Never asks the user for permission, and shows no failure. */
  async function refreshWeatherQuietly() {
    // A failed load leaves `receivedAt` as it was, so failures do not delay the next attempt by
    // ten minutes.
    if (!drive.uid || Date.now() - receivedAt < FRESH_FOR_MS) return
    const isCurrent = loads.capture()
    // The permission check takes time, so whether this request is still current is asked after it.
    if ((await canLocateWithoutAsking()) && isCurrent()) await refreshWeather(false)
  }

  /** With what is known now: a message never waits for the weather. */
  function buildConversationContext(): ZuzoConversationContext {
    // Not awaited: its result can only reach a later context.
    void refreshWeatherQuietly()
    const context = { timeZoneId: systemTimeZone(), locale: companionLocale(), location }
    if (!now.value) return context
    const { code, name, tempDegreeC, lastUpdatedAt, lat, lng } = now.value
    return { ...context, weather: { code, name, tempDegreeC, lastUpdatedAt, lat, lng } }
  }

  function forget() {
    // Advancing the counter comes with the clearing, so a load still running cannot write its
    // results back.
    loads.next()
    inFlight = undefined
    loading.value = false
    location = undefined
    now.value = undefined
    receivedAt = 0
  }

  onScopeDispose(forget)

  return reactive({
    now,
    loading,
    refreshWeather,
    refreshWeatherQuietly,
    buildConversationContext,
    forget,
  })
}
