import { clamp } from '@vueuse/core'
import type { CSSProperties } from 'vue'
import type { Totem } from '../totems/totem'
import type { DrawnTotem } from './roomRecords'

/** Furniture stands a little behind the floor line, on which the mascot stands. */
const FLOOR_LIFT = 0.035
const PARALLAX_SHIFT = 0.04

export type Wallpaper = Pick<Totem, 'image' | 'backgroundColor' | 'tileScale' | 'tileRepeat'>

export const BUILT_IN_WALLPAPER: Wallpaper = {
  image: '/companion/totems/empty-state/light-blue-striped-wallpaper.png',
  backgroundColor: 'rgb(173, 216, 230)',
}

const percent = (share: number) => `${share * 100}%`

/** Where an alignment holds a totem, as shares of the world; none along an axis that is free. */
export function heldAt({ align }: Totem): { across?: 0 | 1; down?: 0 | 1 } {
  const edge = (first: string, last: string) => {
    if (align.includes(first)) return 0
    return align.includes(last) ? 1 : undefined
  }
  return { across: edge('left', 'right'), down: edge('top', 'bottom') }
}

export function drawnX({ totem, position }: DrawnTotem, sectionCount: number): number {
  const { across } = heldAt(totem)
  return across === undefined ? position.x : (across - 0.5) * sectionCount
}

interface Surroundings {
  sectionCount: number
  stageFloor: number
  /** The share of the totem's picture that is empty at its bottom. */
  bottomInset: number
}

/** Sizes follow `--totem-mascot-height`, which the stage and the editor's preview both set. */
export function totemStyle(item: DrawnTotem, surroundings: Surroundings): CSSProperties {
  const { sectionCount, stageFloor, bottomInset } = surroundings
  const { totem, position } = item
  const { across = 0.5, down } = heldAt(totem)
  const mascotHeights = (count: number) => `var(--totem-mascot-height) * ${count}`
  const lowering = mascotHeights(bottomInset * totem.height - FLOOR_LIFT)
  const onFloor = `calc(${percent(1 - (totem.floor ?? stageFloor))} + ${lowering})`
  return {
    '--totem-render-height': `calc(${mascotHeights(totem.height)})`,
    left: percent(0.5 + drawnX(item, sectionCount) / sectionCount),
    top: down === 1 ? onFloor : percent(down ?? 0.5 + position.y),
    translate: `${percent(-across)} ${percent(-(down ?? 0.5))}`,
    transformOrigin: `${percent(across)} ${percent(down ?? 0.5)}`,
    aspectRatio: totem.photoTotem?.aspectRatio,
  }
}

export function photoTotemStyle({ aperture }: NonNullable<Totem['photoTotem']>): CSSProperties {
  const { left, top, width, height, clipPath, borderRadius } = aperture
  return {
    left: percent(left),
    top: percent(top),
    width: percent(width),
    height: percent(height),
    clipPath,
    borderRadius,
  }
}

/** The photo slides against the way in which its frame is off the middle of the view. */
export function parallaxShift(distance: number, reach: number): string {
  return percent(clamp(distance / reach || 0, -1, 1) * -PARALLAX_SHIFT)
}

/** `clock` is in seconds, and absent while pictures are to stay still. */
export function totemPicture({ totem, growthStage = 0 }: DrawnTotem, clock?: number): string {
  const frameOf = (frames?: string[]) =>
    clock === undefined ? undefined : frames?.[Math.floor(clock * (totem.fps ?? 0)) % frames.length]
  return (
    frameOf(totem.growth?.frames?.[growthStage]) ??
    totem.growth?.images[growthStage] ??
    frameOf(totem.frames) ??
    totem.image
  )
}

/** `offset` is the room's scroll from its centre in pixels; `unit` is a CSS length. */
export function wallpaperTiles(wallpaper: Wallpaper, offset: number, unit = '1px'): CSSProperties {
  const { image, tileScale = 1, tileRepeat } = wallpaper
  const units = (count: number) => `calc(${unit} * ${count * tileScale})`
  return {
    backgroundImage: `url(${JSON.stringify(image)})`,
    backgroundSize: `${units(400)} ${tileRepeat ? '100%' : units(200)}`,
    backgroundRepeat: tileRepeat ? 'repeat-x' : 'repeat',
    backgroundPositionX: `${-0.25 * offset}px`,
  }
}
