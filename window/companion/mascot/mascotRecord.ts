/*
 * Turns an untrusted mascot reply into a checked record, or throws an error that names the failing
 * part. validateMascot checks the parts in turn, because playback can be judged only against the
 * animations accepted before it. The Mascot type is derived from what it returns, and the small
 * predicates at the end answer questions about such a record.
 */
import { boundedLine } from '@shared/journal/boundedLine'
import { z } from '@shared/zodWithoutEval'
import { fieldsOf, ID_PATTERN } from '../core/checks'

const identifier = z.string().regex(ID_PATTERN)
const words = z.string().trim().min(1)
const label = words.transform(boundedLine)
const withoutRepeats = (clips: string[]) => [...new Set(clips)]

const reactionMessage = words.max(512)
const reactionMessagesSchema = z.object({
  hug: reactionMessage,
  pat: reactionMessage,
  like: reactionMessage,
  food: reactionMessage,
  unknown: reactionMessage,
})

/**
 * Takes a path from the root or an http(s) address. One trailing slash is cut, so a file name can
 * be joined on with its own slash.
 */
const assetBaseSchema = z
  .string()
  .regex(/^(?:\/|https?:\/\/)/)
  .transform((base) => base.replace(/\/$/, ''))

const animationsSchema = z
  .record(identifier, identifier)
  .refine((files) => Object.keys(files).length > 0)

/**
 * An omitted bound counts as infinite, so {} passes and covers every number, while { min: 1,
 * maxExclusive: 1 } fails because 1 < 1 is false.
 */
const sentimentRuleSchema = z
  .object({ min: z.number().optional(), maxExclusive: z.number().optional() })
  .refine(({ min = -Infinity, maxExclusive = Infinity }) => min < maxExclusive)

/**
 * Built anew for each mascot, because a clip name is valid only if this mascot's animations have
 * it.
 */
function playbackSchema(animations: Record<string, string>) {
  // Own keys only: with the in operator, an inherited name such as 'constructor' would pass as a
  // clip.
  const clip = z.string().refine((name) => Object.hasOwn(animations, name))
  return z.object({
    /** The greeting, and the only clip with sound. */
    initial: clip,
    poster: clip,
    think: clip,
    still: z.array(clip).min(1).transform(withoutRepeats),
    idle: z.array(clip).transform(withoutRepeats),
    reactions: z.object({ hug: clip, pat: clip, like: clip, food: clip }),
    action: z.array(z.object({ id: clip, name: label, description: label })),
    talk: z.array(z.object({ mode: clip, seconds: z.number().positive().max(300) })).min(1),
  })
}

function checked<T>(schema: z.ZodType<T>, value: unknown, what: string): T {
  const result = schema.safeParse(value)
  if (!result.success) throw new Error(`invalid_mascot_${what}`)
  return result.data
}

/**
 * Gives undefined on failure instead of throwing, so the caller can choose its own error.
 */
export const validateReactionMessages = (raw: unknown) => reactionMessagesSchema.safeParse(raw).data

/** Throws with the first rule that is broken. */
export function validateMascot(raw: unknown, id: string, rawMessages: unknown) {
  const fields = fieldsOf(raw)
  // The id must be well formed and also equal the one that was asked for.
  checked(identifier.pipe(z.literal(id)), fields.id, 'id')
  const assetBase = checked(assetBaseSchema, fields.assetBase, 'asset_base')
  const floor = checked(z.number().min(0).lt(1), fields.floor, 'floor')
  const animations = checked(animationsSchema, fields.animations, 'animations')
  const playback = checked(playbackSchema(animations), fields.playback, 'playback')
  // Every idle clip needs a rule: a missing one arrives here as undefined and is refused. Rules
  // for clips that are not idle are left out of the record.
  const ruleOf = (clip: string) =>
    checked(sentimentRuleSchema, fieldsOf(fields.idleSentimentRules)[clip], 'idle_sentiment')
  return {
    id,
    name: label.safeParse(fields.name).data ?? id,
    assetBase,
    floor,
    animations,
    playback,
    idleSentimentRules: Object.fromEntries(playback.idle.map((clip) => [clip, ruleOf(clip)])),
    reactionMessages: checked(reactionMessagesSchema, rawMessages, 'reaction_messages'),
  }
}

export type Mascot = ReturnType<typeof validateMascot>

export const isClipOf = (mascot: Mascot | undefined, clip: string) =>
  !!mascot && Object.hasOwn(mascot.animations, clip)

export const isTalkClip = (mascot: Mascot | undefined, clip: string) =>
  !!mascot?.playback.talk.some(({ mode }) => mode === clip)

export const isActionClip = (mascot: Mascot | undefined, clip: string) =>
  !!mascot?.playback.action.some(({ id }) => id === clip)
