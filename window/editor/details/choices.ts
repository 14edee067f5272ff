import { activityIconPath, sentimentIconPath } from '@shared/journal/display'
import { ActivityCode, SentimentValue } from '@shared/journal/enums'
import { t } from '@window/services/i18n'

export interface Choice {
  value: number
  name: string
  picture: string
}

const SENTIMENTS = ['excited', 'happy', 'neutral', 'sad', 'down'] as const
const ACTIVITIES = [
  'stationary',
  'eating',
  'walking',
  'running',
  'biking',
  'automotive',
  'flying',
] as const

const upper = <Name extends string>(name: Name) => name.toUpperCase() as Uppercase<Name>

/** In the order of `sentimentLevel`, from the happiest face. */
export function sentimentChoices(): Choice[] {
  return SENTIMENTS.map((name) => {
    const value = SentimentValue[upper(name)]
    return { value, name: t(`sentiment.${name}`), picture: sentimentIconPath(value) }
  })
}

export function activityChoices(): Choice[] {
  return ACTIVITIES.map((name) => {
    const value = ActivityCode[upper(name)]
    return { value, name: t(`activities.${name}`), picture: activityIconPath(value) }
  })
}
