import { escapeHtml } from '@shared/html/escapeHtml'
import {
  activityIconPath,
  formatTemperatureOrCoordinates,
  sentimentIconPath,
  weatherIconPath,
} from '@shared/journal/display'
import type { EntryV1 } from '@shared/journal/records'
import { DateTime } from 'luxon'

const SEPARATOR = ' · '
const MUTED = 'color: #555555'
const ICON_STYLE = 'display: inline-block; width: 1em; height: 1em; vertical-align: middle'

const muted = (text: string) => text && `<span style="${MUTED}">${escapeHtml(text)}</span>`
const line = (html: string) => html && `<p style="margin: 0">${html}</p>`

/** The address is absolute because the frame's sanitiser drops relative ones. */
function icon(path: string): string {
  if (!path) return ''
  const address = new URL(path, location.href).href
  return `<img src="${address}" alt="" width="20" height="20" style="${ICON_STYLE}">`
}

function dateLabel({ dateOfJournal, timezone }: EntryV1): string {
  const here = DateTime.fromMillis(dateOfJournal, { locale: 'en-US' })
  const label = here.toFormat('dd MMMM yyyy HH:mm')
  const elsewhere = timezone && here.setZone(timezone).offset !== here.offset
  return elsewhere ? label + SEPARATOR + timezone : label
}

function placeLabel({ address, lat, lon }: EntryV1): string {
  if (address) return address
  return lat && lon && lat <= 360 && lon <= 360 ? `(${lat.toFixed(2)}, ${lon.toFixed(2)})` : ''
}

function circumstances(entry: EntryV1, temperatureUnit: string): string {
  const { weatherDegreeC: degrees } = entry
  const temperature =
    degrees < 100 && formatTemperatureOrCoordinates(null, null, degrees, temperatureUnit)
  return [
    muted(temperature || ''),
    muted(entry.weatherDesc),
    icon(weatherIconPath(entry.weatherIcon)),
    icon(sentimentIconPath(entry.sentiment)),
    entry.mood > 0 && icon(activityIconPath(entry.mood)),
  ]
    .filter(Boolean)
    .join(SEPARATOR)
}

/** When and where an entry was written, with its weather, sentiment and activity, between two rules. */
export function entryHeader(entry: EntryV1, temperatureUnit: string): string {
  return [
    '<hr>\n',
    `<h1 style="${MUTED}; margin: 0">${escapeHtml(dateLabel(entry))}</h1>`,
    line(muted(placeLabel(entry))),
    line(circumstances(entry, temperatureUnit)),
    '<hr>\n',
  ].join('')
}
