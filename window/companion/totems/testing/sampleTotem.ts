import type { Totem } from '../totem'

/** A plain piece of furniture, with `fields` in place of its own. */
export function sampleTotem(fields: object = {}): Totem {
  return {
    id: 'chair',
    name: 'Chair',
    type: 'seats',
    kind: 'furniture',
    image: '/chair.png',
    thumbnail: { fit: 'cover' },
    height: 1,
    align: 'any',
    tokenCost: 0,
    position: { x: 0, y: 0 },
    ...fields,
  }
}
