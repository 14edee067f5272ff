import { clamp } from '@vueuse/core'
import type { DrawnTotem, TotemPosition } from '../room/roomRecords'
import { heldAt } from '../room/totemLook'
import type { Totem } from '../totems/totem'

export const SECTIONS_IN_PREVIEW = 2
const BESIDE_MASCOT = 0.28 * SECTIONS_IN_PREVIEW

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>

/** Beside the mascot, who stands at `centre`, on the side that has more room. All in sections. */
export function chooseNewTotemX(centre: number, taken: number[], sectionCount: number): number {
  const within = (x: number) => clamp(x, -sectionCount / 2, sectionCount / 2)
  const clearance = (x: number) => Math.min(...taken.map((other) => Math.abs(other - x)))
  const [right, left] = [within(centre + BESIDE_MASCOT), within(centre - BESIDE_MASCOT)]
  return clearance(left) > clearance(right) ? left : right
}

/** The position of an item that is wanted at `box`, held by its alignment and the world's edges. */
export function draggedPosition(
  { totem, position }: DrawnTotem,
  box: Box,
  world: Box,
  sectionCount: number,
): TotemPosition {
  const shareOf = (start: number, size: number, whole: number) => {
    const half = Math.min(0.5, size / whole / 2)
    return clamp((start + size / 2) / whole, half, 1 - half)
  }
  const {
    across = shareOf(box.left - world.left, box.width, world.width),
    down = shareOf(box.top - world.top, box.height, world.height),
  } = heldAt(totem)
  if (!Number.isFinite(across + down)) return position
  return { ...position, x: (across - 0.5) * sectionCount, y: down - 0.5 }
}

/** Above the item where there is room, else below it; always inside the preview. */
export function toolbarPlace({ rotatable, flippable }: Totem, item: Box, preview: Box) {
  const margin = 82 + (rotatable ? 24 : 0) + (flippable ? 24 : 0) + 8
  const centre = item.left + item.width / 2 - preview.left
  const itemTop = item.top - preview.top
  const top = itemTop < 76 ? Math.min(itemTop + item.height + 8, preview.height - 56) : itemTop - 56
  return { left: `${clamp(centre, margin, preview.width - margin)}px`, top: `${top}px` }
}
