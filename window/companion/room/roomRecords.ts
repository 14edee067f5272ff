import { z } from '@shared/zodWithoutEval'
import { pictureAddress, type Totem } from '../totems/totem'

export const ROTATION_STEP = 15

export interface TotemInstance {
  id: string
  totemId: string
  photoId?: string
  growthStage?: number
  growthUpdatedAt?: number
}

/** From the room's centre: `x` in stage sections, `y` in heights of the scene. */
export interface TotemPosition {
  x: number
  y: number
  rotation?: number
  flipped?: boolean
}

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
