import type { CloudAccount } from '@window/services/sessionState'
import { DateTime } from 'luxon'

/** A stopped reminder stays in the record, with a negative hour. */
export const hasReminder = ({ emailNotification }: CloudAccount) =>
  !!emailNotification && emailNotification.hour >= 0

export const reminderAddress = ({ emailNotification, emailLower }: CloudAccount) =>
  emailNotification?.emailLower || emailLower || ''

/** "HH:mm" in this computer's zone. */
export function reminderTime({ emailNotification }: CloudAccount): string {
  const hour = Math.max(emailNotification?.hour ?? 0, 0)
  const local = DateTime.utc().set({ hour, minute: 0 }).toLocal()
  return local.toFormat('HH:mm', { numberingSystem: 'latn' })
}

export function utcHourOf(localTime: string): number {
  return DateTime.fromISO(localTime).toUTC().hour
}
