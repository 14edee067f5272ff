import { boundedLine, boundedText } from '@shared/journal/boundedLine'
import type { CoachEnrollment } from '@window/services/database'

const DAY_MS = 86_400_000

/** The entry that begins with it comes back at each start until it is saved, and must not hold that up. */
const LONGEST_PROMPT = 100_000

/** One line of a program's text. */
export interface CoachDayLine {
  day: number
  heading: string
  /** Markdown. */
  prompt: string
}

/** The same time on the clock, whatever daylight saving does in between. */
export function endDateOf(start: Date, duration: number): Date {
  const end = new Date(start)
  end.setDate(end.getDate() + duration)
  return end
}

/** Nothing after the last day, or on a day for which the program has no line. */
export function dayLineAt(enrollment: CoachEnrollment, now: Date): CoachDayLine | undefined {
  const { duration = 0 } = enrollment.programData
  const daysLeft = Math.floor((enrollment.endDate.getTime() - now.getTime()) / DAY_MS)
  // Clocks that go back during the program would make its first hour day 0.
  const day = Math.max(1, duration - daysLeft)
  const line = day <= duration ? enrollment.text[day - 1] : undefined
  if (line === undefined) return undefined
  const [heading = '', prompt = ''] = line.split(':::')
  return { day, heading: boundedLine(heading), prompt: boundedText(prompt, LONGEST_PROMPT) }
}
