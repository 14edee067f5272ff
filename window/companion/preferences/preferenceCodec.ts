/*
 * Translates between the stored preference and the room that the page works with. Reading takes
 * two steps: `savedRoomOf` picks the form and origin without judging entries, then `checkRoom`
 * tests each entry against the catalogue through a lookup. Between them `totemIdsOf` tells which
 * totems a saved room refers to. `buildZuzoPreference` goes the other way and writes the current
 * and the earlier form side by side.
 */
import {
  fieldsOf,
  finiteNumber,
  ID_PATTERN,
  listOf,
  matching,
  textOf,
  wholeNumber,
  type Fields,
} from '../core/checks'
import {
  ROTATION_STEP,
  type Furnishing,
  type TotemInstance,
  type TotemPosition,
} from '../room/roomRecords'
import { DEFAULT_STAGE, sectionCountSchema, type Totem } from '../totems/totem'

/**
 * Instances beyond this number are cut off before any of them is checked.
 */
const MAX_INSTANCES = 1000
export const POSITION_ORIGIN = 'stage-center'

/** A room as the service or an offline copy has it, before its entries are checked. */
export interface SavedRoom {
  sectionCount: number
  instances: Fields[]
  positions: Fields
}

export interface ZuzoPreference {
  mascotId: string
  totems: {
    stageSectionCount: number
    positionOrigin: typeof POSITION_ORIGIN
    instances: TotemInstance[]
    instancePositions: Furnishing['positions']
    /** The earlier form, with one of each totem, which older clients still read. */
    activeIds: string[]
    positions: Furnishing['positions']
  }
}

type FindTotem = (id: string) => Totem | undefined

export const sectionCountOf = (value: unknown) => sectionCountSchema.safeParse(value).data

/** In the earlier form an entry is a totem's id, which is then the instance's too. */
export const instanceFields = (entry: unknown): Fields =>
  typeof entry === 'string' ? { id: entry, totemId: entry } : fieldsOf(entry)

/**
 * Positions mean nothing without their origin, so a room of another origin is read as empty, with
 * only its section count kept.
 */
export function savedRoomOf(preference: unknown): SavedRoom {
  const totems = fieldsOf(fieldsOf(preference).totems)
  const sectionCount = sectionCountOf(totems.stageSectionCount) ?? DEFAULT_STAGE.sectionCount
  if (totems.positionOrigin !== POSITION_ORIGIN) {
    return { sectionCount, instances: [], positions: {} }
  }
  const { instances, instancePositions, activeIds, positions } = totems
  // An empty `instances` array is still the current form. An emptied room is therefore not filled
  // again from `activeIds`.
  const isEarlierForm = !Array.isArray(instances)
  return {
    sectionCount,
    instances: isEarlierForm
      ? listOf(activeIds).map(instanceFields)
      : instances.slice(0, MAX_INSTANCES).map(fieldsOf),
    positions: fieldsOf(isEarlierForm ? positions : instancePositions),
  }
}

/**
 * Ids that are no text are left out, and a totem placed several times is named once.
 */
export function totemIdsOf({ instances }: SavedRoom): string[] {
  return [...new Set(instances.flatMap(({ totemId }) => textOf(totemId) ?? []))]
}

/**
 * With a `maxStage` of 2, stage 3 yields nothing at all, and stage 0 yields the stage without its
 * time.
 */
function growthOf(entry: Fields, { growth }: Totem): Partial<TotemInstance> {
  const growthStage = wholeNumber(entry.growthStage)
  if (!growth || growthStage === undefined || growthStage > growth.maxStage) return {}
  const growthUpdatedAt = growthStage > 0 ? wholeNumber(entry.growthUpdatedAt, 1) : undefined
  return { growthStage, growthUpdatedAt }
}

/**
 * x counts sections from the centre and y is a share of the height. In a room of 5 sections x may
 * run from -2.5 to 2.5 and y from -0.5 to 0.5, limits included.
 */
function positionOf(entry: Fields, totem: Totem, sectionCount: number): TotemPosition | undefined {
  const [x, y] = [finiteNumber(entry.x), finiteNumber(entry.y)]
  if (totem.kind !== 'furniture' || x === undefined || y === undefined) return undefined
  if (Math.abs(x) > sectionCount / 2 || Math.abs(y) > 0.5) return undefined
  const angle = wholeNumber(entry.rotation)
  const turns = totem.rotatable && angle !== undefined && angle < 360 && angle % ROTATION_STEP === 0
  const flipped = (totem.flippable && entry.flipped === true) || undefined
  return { x, y, rotation: turns ? angle : undefined, flipped }
}

/** Drops what is unsound entry by entry, and field by field; the rest applies. */
export function checkRoom(saved: SavedRoom, find: FindTotem): Furnishing {
  const instances = new Map<string, TotemInstance>()
  const positions = new Map<string, TotemPosition>()
  const photoIds = new Set<string | undefined>()
  let hasWallpaper = false
  for (const entry of saved.instances) {
    const id = matching(entry.id, ID_PATTERN)
    const totem = find(textOf(entry.totemId) ?? '')
    // Skipped entries must not get further: below this point an entry claims its photo and its id,
    // which later entries can then no longer have.
    if (!id || !totem || instances.has(id)) continue
    if (totem.kind === 'wallpaper' && hasWallpaper) continue
    hasWallpaper ||= totem.kind === 'wallpaper'

    const claimed = totem.photoTotem && matching(entry.photoId, ID_PATTERN)
    // The first instance to claim a photo keeps it; a later one stays in the room without a photo.
    const photoId = photoIds.has(claimed) ? undefined : claimed
    photoIds.add(claimed)
    instances.set(id, { id, totemId: totem.id, photoId, ...growthOf(entry, totem) })
    // An instance whose position is unsound stays too, only without a position.
    const position = positionOf(fieldsOf(saved.positions[id]), totem, saved.sectionCount)
    if (position) positions.set(id, position)
  }
  return { instances: [...instances.values()], positions: Object.fromEntries(positions) }
}

export function buildZuzoPreference(
  mascotId: string,
  { instances, positions }: Furnishing,
  stageSectionCount: number,
): ZuzoPreference {
  // The earlier form has one position per totem. It is that of the first instance which has one:
  // if the first of two chairs has none, the second chair's is taken.
  const firstPositions = new Map<string, TotemPosition>()
  for (const { id, totemId } of instances) {
    const position = positions[id]
    if (position && !firstPositions.has(totemId)) firstPositions.set(totemId, position)
  }
  return {
    mascotId,
    totems: {
      stageSectionCount,
      positionOrigin: POSITION_ORIGIN,
      activeIds: [...new Set(instances.map(({ totemId }) => totemId))],
      positions: Object.fromEntries(firstPositions),
      instances,
      instancePositions: positions,
    },
  }
}
