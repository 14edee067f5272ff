/*
 * Turns a reaction key into its picture's path, and anything else into undefined.
 */
import { isReactionKey } from '../core/records'

export function reactionImage(key: string | undefined): string | undefined {
  return isReactionKey(key) ? `/companion/reactions/${key}.png` : undefined
}
