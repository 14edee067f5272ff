import { useMemoize } from '@vueuse/core'

const UNITS = [
  ['year', 31_536_000],
  ['month', 2_592_000],
  ['week', 604_800],
  ['day', 86_400],
  ['hour', 3600],
  ['minute', 60],
] as const

/** Making one takes longer than all else about a message, and a long talk has a thousand. */
const formatOf = useMemoize(
  (locale: string) => new Intl.RelativeTimeFormat(locale, { numeric: 'auto' }),
)

/** Anything within a minute is "now": the clock that `now` comes from ticks only twice in one. */
export function relativeMessageTime(time: number, now: number, locale: string): string {
  if (!time) return ''
  const format = formatOf(locale)
  const seconds = (time - now) / 1000
  const unit = UNITS.find(([, length]) => Math.abs(seconds) >= length)
  return unit ? format.format(Math.trunc(seconds / unit[1]), unit[0]) : format.format(0, 'second')
}
