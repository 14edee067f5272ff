/*
 * Turns a totem's rectangle into CSS positions for four overlays, clamping the menu, level and
 * effect against the window's size, while the reward simply follows the totem.
 */
import { clamp } from '@vueuse/core'

const at = (left: number, top: number) => ({ left: `${left}px`, top: `${top}px` })

/** Where the overlays stand around a totem, all within the window. */
export function careOverlayPlaces(item: DOMRect, width: number, height: number) {
  const centre = item.left + item.width / 2
  // With a top of 80 the menu hangs under the totem.
  const below = item.top < 92
  return {
    menu: {
      ...at(clamp(centre, 72, width - 72), below ? item.bottom + 38 : item.top - 10),
      translate: below ? '-50% 0' : '-50% -100%',
    },
    level: at(clamp(centre, 48, width - 48), Math.min(height - 28, item.bottom + 6)),
    effect: at(clamp(centre - 105, 8, width - 168), clamp(item.top - 72, 8, height - 176)),
    reward: at(centre, item.top + item.height * 0.12),
  }
}
