/*
 * Gives the paths of the gem, action and care pictures; water gets the watering can.
 */
import type { CareKind } from './totem'

export const GEM_PICTURE = '/companion/rewards/gem.png'

export const actionPicture = (name: string) => `/companion/totems/actions/${name}.png`

export const carePicture = (kind: CareKind) =>
  actionPicture(kind === 'food' ? 'fish-food' : 'watering-can')
