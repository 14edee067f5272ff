/*
 * Describes a sound totem and a sound catalogue head, and turns unknown records into typed ones.
 * The schemas check fields on their own, three predicates then check the rules between fields, and
 * `validateTotem` applies both. A list outlives its broken records because each is judged alone,
 * whereas the head throws when its stage, its no-wallpaper entry or all its categories are
 * unusable. The types are inferred from the schemas, so a changed field changes both.
 */
import { boundedLine } from '@shared/journal/boundedLine'
import { z } from '@shared/zodWithoutEval'
import { number } from '@window/services/remote/replySchemas'
import { ID_PATTERN, listOf, type Fields } from '../core/checks'

const MAX_PER_TYPE = 500
export const MAX_PER_ANSWER = 2000
const MAX_CATEGORIES = 100
/** An aperture may overshoot its frame by a rounding error. */
const APERTURE_LIMIT = 1.01

export const NO_WALLPAPER_ID = 'no-wallpaper'
export const DEFAULT_WALLPAPER_ID = 'light-blue-striped-wallpaper'

export const pictureAddress = z.string().regex(/^(\/|https?:\/\/)/i)
export const sectionCountSchema = number.pipe(z.int().min(2).max(100))
const slug = z.string().regex(/^[a-z0-9-]{1,64}$/)
/**
 * The checks run in order: outer spaces count towards the maximum, and a label of spaces alone
 * fails the minimum after trimming.
 */
const label = (maxLength: number) => z.string().max(maxLength).trim().min(1)
/**
 * Less than 1, because a floor of 1 would leave no height above it.
 */
const floor = number.pipe(z.number().min(0).lt(1))
const share = number.pipe(z.number().min(0).max(1))
const frames = z.array(pictureAddress).min(2).max(60)

const aperture = z
  .object({
    left: share,
    top: share,
    width: share,
    height: share,
    clipPath: z.string().optional(),
    borderRadius: z.string().optional(),
  })
  .refine(({ left, top, width, height }) => Math.max(left + width, top + height) <= APERTURE_LIMIT)

/**
 * A malformed optional field fails the whole record, except `imageMin`, which is then left out. A
 * missing or malformed name becomes empty and is replaced in `validateTotem`. Keys that are not
 * listed here are stripped.
 */
const totemFields = z.object({
  id: z.string().regex(ID_PATTERN),
  name: z.string().trim().transform(boundedLine).catch(''),
  type: slug,
  kind: z.enum(['wallpaper', 'furniture']),
  image: pictureAddress,
  imageMin: pictureAddress.optional().catch(undefined),
  backgroundColor: z
    .string()
    .regex(/^#[0-9a-f]{6}$/i)
    .toUpperCase()
    .optional(),
  tileScale: number.pipe(z.number().min(1).max(8)).optional(),
  tileRepeat: z.literal('x').optional(),
  thumbnail: z
    .object({ fit: z.enum(['cover', 'contain']).default('cover'), position: label(64).optional() })
    .default({ fit: 'cover' }),
  /** In heights of the mascot. */
  height: number.pipe(z.number().positive().max(2)),
  align: z.string().regex(/^(any|left|right|(top|bottom)( left| right)?)$/),
  floor: floor.optional(),
  rotatable: z.boolean().optional(),
  flippable: z.boolean().optional(),
  animatable: z.boolean().optional(),
  grow: z.enum(['water', 'food']).optional(),
  growth: z
    .object({
      maxStage: number.pipe(z.int().min(1).max(4)),
      images: z.array(pictureAddress),
      frames: z.array(frames).optional(),
    })
    .optional(),
  fps: number.pipe(z.number().positive().max(30)).optional(),
  frames: frames.optional(),
  tokenCost: number.pipe(z.int().min(0)),
  position: z.object({ x: number, y: number.pipe(z.number().min(-0.5).max(0.5)) }),
  photoTotem: z
    .object({
      aspectRatio: number.pipe(z.number().positive()),
      parallax: z.boolean().default(false),
      aperture,
    })
    .optional(),
})

export type Totem = z.infer<typeof totemFields>
export type CareKind = NonNullable<Totem['grow']>

/**
 * Only undefined counts as lacking; a field that is present as false does not.
 */
const lacks = (totem: Totem, ...names: (keyof Totem)[]) =>
  names.every((name) => totem[name] === undefined)

/**
 * A wallpaper needs a background colour and may not carry the three furniture flags, even as
 * false. Furniture may not carry a colour or tiling.
 */
function fitsItsKind(totem: Totem): boolean {
  return totem.kind === 'wallpaper'
    ? !!totem.backgroundColor && lacks(totem, 'rotatable', 'flippable', 'animatable')
    : lacks(totem, 'backgroundColor', 'tileScale', 'tileRepeat')
}

/**
 * `fps` and `frames` are required when `animatable` is true, and must both be absent otherwise.
 */
function hasSoundAnimation(totem: Totem): boolean {
  return totem.animatable ? !!totem.fps && !!totem.frames : lacks(totem, 'fps', 'frames')
}

function hasSoundGrowth({ grow, growth, frames }: Totem): boolean {
  // Both fields must be present or both absent.
  if (!grow || !growth) return !grow && !growth
  // A `maxStage` of 2 stands for stages 0, 1 and 2, and so for three images.
  const stages = growth.maxStage + 1
  if (growth.images.length !== stages) return false
  if (!growth.frames) return true
  // Each stage needs a list as long as the totem's own `frames`, so one frame index fits all
  // stages. A totem without `frames` therefore cannot have frames for its growth.
  return (
    growth.frames.length === stages && growth.frames.every((list) => list.length === frames?.length)
  )
}

export function validateTotem(record: unknown, sectionCount: number): Totem | undefined {
  const totem = totemFields.safeParse(record).data
  // Positions are measured from the stage's centre in sections, so 5 sections allow x from -2.5 to
  // 2.5, both included.
  if (!totem || Math.abs(totem.position.x) > sectionCount / 2) return undefined
  if (!fitsItsKind(totem) || !hasSoundAnimation(totem) || !hasSoundGrowth(totem)) return undefined
  return { ...totem, name: totem.name || totem.id }
}

/** Drops the broken records and keeps the rest. Throws when there is no list at all. */
export function validateTotemList(records: unknown, sectionCount: number): Totem[] {
  if (!Array.isArray(records)) throw new Error('invalid_totem_catalog')
  const kept = new Map<string, Totem>()
  const countByType = new Map<string, number>()
  for (const record of records) {
    if (kept.size === MAX_PER_ANSWER) break
    const totem = validateTotem(record, sectionCount)
    // Broken and repeated records are skipped before the count is raised, so they use up none of
    // the type's 500 places. The first record of an id wins.
    if (!totem || kept.has(totem.id)) continue
    const count = countByType.get(totem.type) ?? 0
    if (count === MAX_PER_TYPE) continue
    countByType.set(totem.type, count + 1)
    kept.set(totem.id, totem)
  }
  return [...kept.values()]
}

const stageSchema = z.object({
  sectionCount: sectionCountSchema,
  positionOrigin: z.literal('stage-center'),
  floor,
})
const categorySchema = z.object({ id: slug, name: label(256) })
const noWallpaperSchema = z.object({
  id: z.literal(NO_WALLPAPER_ID),
  name: z.string().trim().min(1).transform(boundedLine),
})

export type TotemStage = z.infer<typeof stageSchema>

export const DEFAULT_STAGE: TotemStage = {
  sectionCount: 5,
  positionOrigin: 'stage-center',
  floor: 0.15,
}

export function validateCatalogHead(reply: Fields) {
  const stage = stageSchema.safeParse(reply.stage).data
  if (!stage) throw new Error('invalid_totem_stage')
  // A broken category becomes an empty array, which `flatMap` removes. The cut to 100 comes
  // afterwards, so broken entries take no places.
  const categories = listOf(reply.categories)
    .flatMap((record) => categorySchema.safeParse(record).data ?? [])
    .slice(0, MAX_CATEGORIES)
  const noWallpaper = noWallpaperSchema.safeParse(reply.noWallpaper).data
  if (categories.length === 0 || !noWallpaper) throw new Error('invalid_totem_categories')
  // When an id is repeated, the map keeps the first one's place but the last one's name.
  const categoryNames = new Map(categories.map(({ id, name }) => [id, name]))
  return { stage, categoryNames, noWallpaperName: noWallpaper.name }
}

export type CatalogHead = ReturnType<typeof validateCatalogHead>
