// These read the same in every locale, as the catalogue's own texts do.

const INTERVALS: Record<number, string> = { 1: 'Daily', 7: 'Weekly', 30: 'Monthly', 365: 'Yearly' }
const DURATIONS: Record<number, string> = { 7: '1 week', 30: '1 month', 365: '1 year' }
const TIERS = ['Basic', 'intermediate', 'Advanced']

function daysLabel(names: Record<number, string>, days?: number): string {
  return days ? (names[days] ?? `${days} days`) : '-'
}

export const intervalLabel = (days?: number) => daysLabel(INTERVALS, days)
export const durationLabel = (days?: number) => daysLabel(DURATIONS, days)
export const tierLabel = (tier?: number) => TIERS[tier ?? 0] ?? '-'
