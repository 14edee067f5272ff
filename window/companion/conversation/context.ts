import { IANAZone } from 'luxon'
import { isPlainObject, type Fields } from '../core/checks'

/** Where and when the user is, as the service is told with a message. */
export interface ZuzoConversationContext {
  timeZoneId: string
  locale: string
  location?: { lat: number; lng: number; name?: string }
  weather?: {
    code: string
    name: string
    tempDegreeC: number
    lastUpdatedAt: string
    lat: number
    lng: number
  }
}

export function systemTimeZone(): string {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  return IANAZone.isValidZone(timeZone) ? timeZone : 'UTC'
}

/** What the service holds after it was sent, or has named, these fields. */
export function rememberSentContext({ timeZoneId, locale, location, weather }: Fields): Fields {
  return {
    timeZoneId: timeZoneId || 'UTC',
    locale: locale || 'en',
    location: isPlainObject(location) ? location : undefined,
    weather: isPlainObject(weather) ? weather : undefined,
  }
}

/** The fields that a reply carries: those that changed, and always the weather. */
export function changedContextFields(
  context: ZuzoConversationContext,
  remembered: Fields = {},
): Partial<ZuzoConversationContext> | undefined {
  const changed = Object.entries(context).filter(
    ([name, value]) =>
      value && (name === 'weather' || JSON.stringify(value) !== JSON.stringify(remembered[name])),
  )
  return changed.length > 0 ? Object.fromEntries(changed) : undefined
}
