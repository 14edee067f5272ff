/*
 * Turns an entry's date and stats into the texts shown for it. The zone name is checked first,
 * because the locale formatters throw on a name they don't know.
 */
import type { EntryStats } from '../../commands/preview'

export interface EntryDateTexts {
  day: string
  date: string
  weekdayAndTime: string
  /** Empty when the entry was written at this computer's offset. */
  foreignZone: string
}

export function entryDateTexts(date: Date, stats: EntryStats): EntryDateTexts {
  const timeZone = knownZone(stats.timezoneId)
  const weekday = date.toLocaleDateString(undefined, { timeZone, weekday: 'long' })
  // getTimezoneOffset counts minutes west of GMT, the stats seconds east of it: at two hours east,
  // -120 * -60 gives 7200.
  const isForeign = stats.secondsFromGMT !== new Date().getTimezoneOffset() * -60
  return {
    day: date.toLocaleDateString('en-US', { timeZone, day: '2-digit' }),
    date: date.toLocaleDateString(undefined, { timeZone, dateStyle: 'long' }),
    weekdayAndTime: `${weekday} ${timeText(date, stats.timeFormat, timeZone)}`,
    foreignZone: isForeign ? (timeZone ?? '') : '',
  }
}

function timeText(date: Date, format: string, timeZone: string | undefined): string {
  if (format !== '12' && format !== '24') return date.toLocaleTimeString()
  // With h23 midnight reads 00, with h12 it reads 12.
  const hourCycle = format === '12' ? 'h12' : 'h23'
  return date.toLocaleTimeString(undefined, {
    timeZone,
    hourCycle,
    hour: '2-digit',
    minute: '2-digit',
  })
}

/** A name that is no zone gives way to the computer's own zone. */
function knownZone(timeZone: string): string | undefined {
  try {
    // Built only for its RangeError on an unknown zone.
    new Intl.DateTimeFormat(undefined, { timeZone })
    return timeZone
  } catch {
    return undefined
  }
}
