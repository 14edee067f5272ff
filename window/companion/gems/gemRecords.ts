/*
 * Turns unchecked lists from gem replies into typed records, and pending rewards into the few
 * amounts that are shown as bursts. Records are parsed one by one against a zod schema, so a
 * malformed one drops out without taking its neighbours along. Fields with a `catch` fall back to
 * a plain value instead of costing the whole record.
 */
import { boundedLine } from '@shared/journal/boundedLine'
import { z } from '@shared/zodWithoutEval'
import { t } from '@window/services/i18n'
import { ID_PATTERN, listOf } from '../core/checks'

const MAX_PENDING = 100
const MAX_BURSTS = 4
/** The currency has had several names, and old transactions keep theirs. */
const WELCOME_MESSAGE = /^Welcome (tokens|clovers|coins|gems)$/

const amount = z.int().min(1).max(1_000_000)
const text = z.string().max(512)
const textOrNone = z.string().optional().catch(undefined)

const rewardSchema = z.object({
  id: z.string().regex(ID_PATTERN),
  amount,
  /** An "event" reward is granted by the service when its event happens. */
  claimMode: z.enum(['button', 'event']),
  available: z.boolean(),
  claimedAt: textOrNone,
  name: text,
  description: text,
  actionLabel: text,
  completedLabel: text,
})

const pendingRewardSchema = z.object({ id: z.string().regex(/^[\w-]{1,160}$/), amount })

/**
 * Of a record's fields only `delta` can make the parse fail, since the others have a fallback.
 */
const transactionSchema = z.object({
  delta: z.number(),
  message: z.string().transform(boundedLine).catch(''),
  rewardId: textOrNone,
  createdAt: z.union([z.string(), z.number()]).catch(''),
})

export type Reward = z.infer<typeof rewardSchema>
export type TokenTransaction = z.infer<typeof transactionSchema>

function soundRecords<Sound>(schema: z.ZodType<Sound>, records: unknown): Sound[] {
  // A failed parse has no `data`; the empty array in its place is flattened away.
  return listOf(records).flatMap((record) => schema.safeParse(record).data ?? [])
}

export const rewardsOf = (records: unknown) => soundRecords(rewardSchema, records)
export const transactionsOf = (records: unknown) => soundRecords(transactionSchema, records)

export const sumOf = (amounts: number[]) => amounts.reduce((sum, next) => sum + next, 0)

/** One burst for each pending reward; the last one carries all that are too many. */
export function burstAmounts(pendingRewards: unknown): number[] {
  const amounts = soundRecords(pendingRewardSchema, pendingRewards)
    .slice(0, MAX_PENDING)
    .map((reward) => reward.amount)
  // `splice` also shortens `amounts` itself: [5, 10, 15, 20, 25, 30] keeps [5, 10, 15], and the
  // rest of 20 + 25 + 30 becomes a last burst of 75.
  const rest = amounts.splice(MAX_BURSTS - 1)
  return rest.length > 0 ? [...amounts, sumOf(rest)] : amounts
}

export function transactionTitle({ message, rewardId }: TokenTransaction): string {
  return !rewardId && WELCOME_MESSAGE.test(message) ? t('zuzo.tokens.welcome') : message
}
