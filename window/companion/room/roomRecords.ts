import { z } from '@shared/zodWithoutEval'
import { number } from '@window/services/remote/replySchemas'
import { ID_PATTERN } from '../core/checks'
import { pictureAddress, type Totem } from '../totems/totem'

export const ROTATION_STEP = 15

export const instanceSchema = z.object({
  id: z.string().regex(ID_PATTERN),
  totemId: z.string(),
  photoId: z.string().optional().catch(undefined),
  growthStage: z.number().optional().catch(undefined),
  growthUpdatedAt: z.number().optional().catch(undefined),
})

/** From the room's centre: `x` in stage sections, `y` in heights of the scene. */
export const positionSchema = z.object({
  x: number,
  y: number,
  rotation: z.number().optional().catch(undefined),
  flipped: z.boolean().optional().catch(undefined),
})

export type TotemInstance = z.infer<typeof instanceSchema>
export type TotemPosition = z.infer<typeof positionSchema>

export interface Furnishing {
  /** In drawing order. */
  instances: TotemInstance[]
  /** By instance id. A wallpaper has none. */
  positions: Record<string, TotemPosition>
}

export const photoSchema = z.object({
  url: pictureAddress,
  width: z.number().optional().catch(undefined),
  height: z.number().optional().catch(undefined),
})

export type PhotoTotemPhoto = z.infer<typeof photoSchema>

/** An instance with all that it takes to draw it. */
export interface DrawnTotem extends TotemInstance {
  totem: Totem
  position: TotemPosition
  photoUrl?: string
}

export function newTotemInstance(totem: Totem): TotemInstance {
  return { id: `totem_${crypto.randomUUID().replaceAll('-', '')}`, totemId: totem.id }
}
