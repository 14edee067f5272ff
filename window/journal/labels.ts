/*
 * Ties stored mood and activity codes to translation keys, and words a label for files that cannot
 * be shown. The two name functions return keys, not words, so their callers translate.
 */
import { sentimentLevel } from '@shared/journal/display'
import { ActivityCode, SentimentValue } from '@shared/journal/enums'
import { t } from '@window/services/i18n'

/** From the happiest to the saddest, as `sentimentLevel` counts. */
export const SENTIMENTS = [
  { id: SentimentValue.EXCITED, name: 'sentiment.excited' },
  { id: SentimentValue.HAPPY, name: 'sentiment.happy' },
  { id: SentimentValue.NEUTRAL, name: 'sentiment.neutral' },
  { id: SentimentValue.SAD, name: 'sentiment.sad' },
  { id: SentimentValue.DOWN, name: 'sentiment.down' },
] as const

export const ACTIVITIES = [
  { id: ActivityCode.STATIONARY, name: 'activities.stationary' },
  { id: ActivityCode.EATING, name: 'activities.eating' },
  { id: ActivityCode.WALKING, name: 'activities.walking' },
  { id: ActivityCode.RUNNING, name: 'activities.running' },
  { id: ActivityCode.BIKING, name: 'activities.biking' },
  { id: ActivityCode.AUTOMOTIVE, name: 'activities.automotive' },
  { id: ActivityCode.FLYING, name: 'activities.flying' },
] as const

export function sentimentName(value: number) {
  // The level is a position in SENTIMENTS, so reordering that list would rename moods.
  return SENTIMENTS.at(sentimentLevel(value))?.name
}

export function activityName(code: number) {
  // Found by id, so the order of ACTIVITIES does not matter here; an unlisted code gives
  // undefined.
  return ACTIVITIES.find(({ id }) => id === code)?.name
}

/** What a file is called that cannot be shown: names are not kept. */
export function fileLabel({ ext }: { ext: string }): string {
  // Only the first dot goes: ".pdf" becomes "PDF".
  return t('saveDialog.filterNameExt', { ext: ext.replace('.', '').toUpperCase() })
}
