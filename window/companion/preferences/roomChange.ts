import { z } from '@shared/zodWithoutEval'
import { listOf } from '@window/services/remote/replySchemas'
import { textOf, type Fields } from '../core/checks'
import { instanceSchema, positionSchema, type Furnishing } from '../room/roomRecords'
import { grownSchema } from './lateUpdates'
import type { SavedRoom } from './preferenceCodec'

const ids = listOf(z.string())

/**
 * What was done to a room. The service only takes whole rooms, and may meanwhile have got another
 * one from another device, in which the same is then done.
 */
export const roomChangeSchema = z.object({
  mascotId: z.string().optional(),
  sectionCount: z.number(),
  placed: listOf(instanceSchema),
  removed: ids,
  positions: z.record(z.string(), positionSchema),
  grown: listOf(grownSchema).optional(),
  /** All the totems in drawing order. */
  order: ids,
})

export type RoomChange = z.infer<typeof roomChangeSchema>

/** The room from which a change is told. */
export interface KnownRoom {
  ids: string[]
  positions: Furnishing['positions']
  mascotId?: string
}

export function changeBetween(before: KnownRoom, { instances, positions }: Furnishing) {
  const order = instances.map(({ id }) => id)
  const isMoved = (id: string) =>
    JSON.stringify(before.positions[id]) !== JSON.stringify(positions[id])
  return {
    placed: instances.filter(({ id }) => !before.ids.includes(id)),
    removed: before.ids.filter((id) => !order.includes(id)),
    positions: Object.fromEntries(Object.entries(positions).filter(([id]) => isMoved(id))),
    order,
  }
}

export function mergeChanges(earlier: RoomChange, later: RoomChange): RoomChange {
  const placed = new Map([...earlier.placed, ...later.placed].map((totem) => [totem.id, totem]))
  for (const id of later.removed) placed.delete(id)
  return {
    ...later,
    mascotId: later.mascotId ?? earlier.mascotId,
    placed: [...placed.values()],
    removed: [...earlier.removed, ...later.removed],
    positions: { ...earlier.positions, ...later.positions },
  }
}

/**
 * What the service already has of a totem stays, since it alone lets totems grow. It also gave what
 * is in `grown`.
 */
export function applyChange(saved: SavedRoom, change: RoomChange): SavedRoom {
  const { placed, removed, order, grown = [] } = change
  const savedIds = new Set(saved.instances.map(({ id }) => id))
  const growthOf = (entry: Fields) => grown.find(({ id }) => id === entry.id)?.growth
  const kept: Fields[] = saved.instances.map((entry) => ({ ...entry, ...growthOf(entry) }))
  const instances = [...kept, ...placed.filter(({ id }) => !savedIds.has(id))]
  // What another device has placed comes last. Of two wallpapers the first counts.
  const places = new Map(order.map((id, place) => [id, place]))
  const placeOf = (id: unknown) => places.get(textOf(id) ?? '') ?? order.length
  return {
    // A position outside the room would be lost.
    sectionCount: Math.max(saved.sectionCount, change.sectionCount),
    instances: instances
      .filter(({ id }) => !removed.includes(textOf(id) ?? ''))
      .sort((a, b) => placeOf(a.id) - placeOf(b.id)),
    positions: { ...saved.positions, ...change.positions },
  }
}
