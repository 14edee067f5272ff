import { IANAZone } from 'luxon'
import { ownZone } from '../entryContent'

/** The database has zones for whole hours only, so these are places with the other offsets. */
const ODD_OFFSETS: Partial<Record<string, string>> = {
  '-0330': 'America/St_Johns',
  '-0230': 'America/St_Johns',
  '+0330': 'Asia/Tehran',
  '+0430': 'Asia/Kabul',
  '+0530': 'Asia/Kolkata',
  '+0545': 'Asia/Kathmandu',
  '+0630': 'Asia/Yangon',
  '+0930': 'Australia/Darwin',
  '+1030': 'Australia/Adelaide',
}

/**
 * A phone that knows only its offset writes "GMT+0200". Entries keep names of zones, and with
 * another zone the entry would stand at another time, and often on another day.
 */
export function namedZone(written: string | null, date: Date): string {
  const own = ownZone()
  const [, sign, hours, minutes] = /^(?:GMT|UTC)([+-])(\d\d):?(\d\d)$/.exec(written ?? '') ?? []
  if (!sign) return written && IANAZone.isValidZone(written) ? written : own

  const offset = Number(sign + 1) * (Number(hours) * 60 + Number(minutes))
  if (IANAZone.create(own).offset(date.getTime()) === offset) return own
  // The signs of these names are reversed.
  const wholeHours = `Etc/GMT${sign === '+' ? '-' : '+'}${Number(hours)}`
  const name = minutes === '00' ? wholeHours : ODD_OFFSETS[`${sign}${hours}${minutes}`]
  return name && IANAZone.isValidZone(name) ? name : own
}
