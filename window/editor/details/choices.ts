/*
 * Builds the choices for sentiments and activities from their label lists, in the order of those
 * lists. Both exports are functions, so the names are translated at each call and not once on
 * import.
 */
import type { MessageKey } from '@i18n/catalogue'
import { activityIconPath, sentimentIconPath } from '@shared/journal/display'
import { ACTIVITIES, SENTIMENTS } from '@window/journal/labels'
import { t } from '@window/services/i18n'

export interface Choice {
  value: number
  name: string
  picture: string
}

/**
 * `pictureOf` gets the label's id, the same number that becomes `value`.
 */
function choices(
  labels: readonly { id: number; name: MessageKey }[],
  pictureOf: (value: number) => string,
): Choice[] {
  return labels.map(({ id, name }) => ({ value: id, name: t(name), picture: pictureOf(id) }))
}

/** In the order of `sentimentLevel`. */
export const sentimentChoices = () => choices(SENTIMENTS, sentimentIconPath)
export const activityChoices = () => choices(ACTIVITIES, activityIconPath)
