import { z } from '@shared/zodWithoutEval'
import { listOf } from '@window/services/remote/replySchemas'
import { isPlainObject } from '../core/checks'
import type { ZuzoPreference } from './preferenceCodec'

/** No request is under way for longer. */
const LATEST_ARRIVAL_MS = 10 * 60_000

const sentSchema = listOf(z.object({ room: z.string(), at: z.number() }))

/** How far the service let a totem grow when it was cared for here. */
export const grownSchema = z.object({
  id: z.string(),
  growth: z.object({ growthStage: z.number(), growthUpdatedAt: z.number() }),
  at: z.number(),
})

type Grown = z.infer<typeof grownSchema>

const recordSchema = z.object({
  /** The latest preference that the service has taken from here. */
  taken: z.custom<ZuzoPreference>(isPlainObject).optional(),
  /** What was sent after it, and what was sent before it without an answer. */
  sent: sentSchema,
  late: sentSchema,
  grown: listOf(grownSchema).default([]),
})

const nameOf = (uid: string) => `rideva_zuzo_room_updates:${uid}`

function recordOf(uid: string): z.infer<typeof recordSchema> {
  try {
    return recordSchema.parse(JSON.parse(localStorage.getItem(nameOf(uid)) ?? ''))
  } catch {
    return { sent: [], late: [], grown: [] }
  }
}

function keep(uid: string, record: z.infer<typeof recordSchema>) {
  try {
    localStorage.setItem(nameOf(uid), JSON.stringify(record))
  } catch {
    // Without storage only what arrives late is not made good.
  }
}

/** Without the growth, which is the service's. */
function roomOf({ mascotId, totems }: ZuzoPreference): string {
  const { stageSectionCount, instances, instancePositions } = totems
  return JSON.stringify([
    mascotId,
    stageSectionCount,
    instances.map(({ id }) => id),
    instancePositions,
  ])
}

export function noteSent(uid: string, preference: ZuzoPreference): void {
  const { sent, ...record } = recordOf(uid)
  keep(uid, { ...record, sent: [...sent, { room: roomOf(preference), at: Date.now() }] })
}

/** Of what was sent, the service has answered the last, which took the place of `replaced`. */
export function noteTaken(uid: string, taken: ZuzoPreference, replaced: ZuzoPreference): void {
  const { sent, late, ...record } = recordOf(uid)
  const arrived = undoneByLateUpdate(uid, replaced) && roomOf(replaced)
  const unanswered = [...late, ...sent.slice(0, -1)]
  keep(uid, { ...record, taken, sent: [], late: unanswered.filter(({ room }) => room !== arrived) })
}

/**
 * The service takes whole rooms, in the order in which they reach it. If it has one that was sent
 * before the latest it took, this is the latest.
 */
export function undoneByLateUpdate(uid: string, found: ZuzoPreference): ZuzoPreference | undefined {
  const { late, ...record } = recordOf(uid)
  const { taken } = record
  if (!taken || late.length === 0 || roomOf(found) === roomOf(taken)) return undefined
  if (late.some(({ room }) => room === roomOf(found))) return taken
  const awaited = late.filter(({ at }) => Date.now() - at < LATEST_ARRIVAL_MS)
  if (awaited.length < late.length) keep(uid, { ...record, late: awaited })
  return undefined
}

export function noteGrowth(uid: string, id: string, growth: Grown['growth']): void {
  const { grown, ...record } = recordOf(uid)
  const others = grown.filter((other) => other.id !== id)
  keep(uid, { ...record, grown: [...others, { id, growth, at: Date.now() }] })
}

/** An update that arrives after a totem's care, but was sent before it, takes back the growth. */
export function undoneGrowth(uid: string, { totems }: ZuzoPreference): Grown[] {
  const { grown, ...record } = recordOf(uid)
  const times = new Map(totems.instances.map((totem) => [totem.id, totem.growthUpdatedAt ?? 0]))
  const isUndone = ({ id, growth }: Grown) => growth.growthUpdatedAt > (times.get(id) ?? Infinity)
  const awaited = grown.filter(
    (entry) => isUndone(entry) || Date.now() - entry.at < LATEST_ARRIVAL_MS,
  )
  if (awaited.length < grown.length) keep(uid, { ...record, grown: awaited })
  return awaited.filter(isUndone)
}
