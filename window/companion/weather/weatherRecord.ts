/*
 * Turns an untyped reply of the weather service into a typed record, or throws when one field
 * fails. A place name is judged more mildly: a bad one gives undefined.
 */
import { fieldsOf, isIsoInstant, matching, textOf } from '../core/checks'

export type WeatherNow = ReturnType<typeof checkWeather>

function shortText(value: unknown, maxLength: number): string | undefined {
  const text = textOf(value)
  return text && text.length <= maxLength ? text : undefined
}

/** The link is opened in the user's browser, so only the known provider's is accepted. */
export function checkWeather(data: unknown, providerLink: string) {
  const fields = fieldsOf(data)
  const { lastUpdatedAt } = fields
  // Number(null) would be 0 and pass for a real temperature, so null becomes NaN, which is refused
  // below.
  const tempDegreeC = Number(fields.tempDegreeC ?? Number.NaN)
  const code = matching(fields.code, /^w(?:01|02|03|04|09|10|11|13|50)[dn]$/)
  const name = shortText(fields.name, 64)
  const credit = fieldsOf(fields.attribution)
  // False for another link and undefined for an empty text or one over 100 characters; both are
  // refused below.
  const text = credit.link === providerLink && shortText(credit.text, 100)
  if (!Number.isFinite(tempDegreeC) || !code || !name || !isIsoInstant(lastUpdatedAt) || !text) {
    throw new Error('Invalid weather response')
  }
  return { tempDegreeC, code, name, lastUpdatedAt, attribution: { text, link: providerLink } }
}

export const checkPlaceName = (data: unknown) => shortText(fieldsOf(data).address, 500)?.trim()
