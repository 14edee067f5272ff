import { DateTime } from 'luxon'

/** From the same moment yesterday to now. */
export function defaultDateRange(): Date[] {
  const now = DateTime.now()
  return [now.minus({ days: 1 }).toJSDate(), now.toJSDate()]
}

/** The first and the last instant of the chosen days in this computer's zone, and their number. */
export function wholeDays(dates: readonly Date[]) {
  const instants = dates.map((date) => date.getTime())
  const start = DateTime.fromMillis(Math.min(...instants)).startOf('day')
  const end = DateTime.fromMillis(Math.max(...instants)).endOf('day')
  return {
    start: start.toMillis(),
    end: end.toMillis(),
    count: Math.round(end.diff(start, 'days').days),
  }
}
