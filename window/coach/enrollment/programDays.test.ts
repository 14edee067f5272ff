/*
 * Checks which line of a program's text belongs to a given moment, in a program of three days
 * during which the clocks go back. Each case counts the hours since enrolling.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { dayLineAt, endDateOf } from './programDays'

const HOUR_MS = 3_600_000

function lineAfter(hours: number, text: string[]) {
  vi.stubEnv('TZ', 'Europe/Paris')
  onTestFinished(() => void vi.unstubAllEnvs())
  // The clocks there go back in the last night of these three days.
  const start = new Date('2024-10-24T21:30+02:00')
  // These three days last 73 hours, as the offset falls from +02:00 to +01:00.
  const endDate = endDateOf(start, 3)
  expect(endDate).toEqual(new Date('2024-10-27T21:30+01:00'))
  const enrollment = { programId: 'p', programData: { name: 'P', duration: 3 }, text, endDate }
  return dayLineAt(enrollment, new Date(start.getTime() + hours * HOUR_MS))
}

test.each([
  [0, { day: 1, heading: 'One', prompt: 'first' }],
  [26, { day: 2, heading: 'Two', prompt: '' }],
  [72, { day: 3, heading: 'Three', prompt: 'third' }],
  [74, undefined],
])('%i hours after enrolling', (hours, line) => {
  // After 26 hours 47 are left, one whole day, so it is day 3 - 1 = 2. After 74 the end has
  // passed, and day 4 has no line.
  expect(lineAfter(hours, ['One:::first', 'Two', 'Three:::third:::more', ''])).toEqual(line)
})

test('a day without a line has no card', () => {
  expect(lineAfter(26, ['One:::first'])).toBeUndefined()
})

test('an endless line neither fills the card nor the new entry', () => {
  const endless = 'w '.repeat(1_000_000)
  const { heading, prompt } = lineAfter(0, [`${endless}:::${endless}`])!
  expect([heading.length, prompt.length]).toEqual([1000, 100_000])
})
