/*
 * Computes the geometry of a light cone as CSS custom properties, in pixels relative to the layer.
 * Pointer moves and size changes of either element only request an update through
 * `useFrameRequest`; `updateSpotlight` then measures both boxes afresh and replaces the style
 * object.
 */
import { clamp, useEventListener, useResizeObserver } from '@vueuse/core'
import { shallowRef, type Ref } from 'vue'
import { useFrameRequest } from '../../core/useFrameRequest'

const APEX_Y = -180

type Element = Readonly<Ref<HTMLElement | null>>

/** The style of a cone of light that falls on the sleeper, and swings towards the pointer. */
export function useSpotlight(layer: Element, sleeper: Element) {
  const style = shallowRef<Record<string, string>>({})
  /** Across the layer; until the pointer has moved, the light falls straight down. */
  let spotlightPointerFraction: number | undefined

  function updateSpotlight() {
    if (!layer.value) return
    const box = layer.value.getBoundingClientRect()
    const target = sleeper.value?.getBoundingClientRect() ?? box
    // The apex hangs over the middle of the target: with a layer at left 100 and a target at left
    // 400, 200 wide, it is at 400.
    const apexX = clamp(target.left + target.width / 2 - box.left, 0, box.width)
    const floorX =
      spotlightPointerFraction === undefined ? apexX : box.width * spotlightPointerFraction
    const floorY = clamp(target.bottom - box.top, 1, box.height)
    // Horizontal offset first and a negative vertical one give a CSS angle: no offset yields
    // 180deg, straight down, and a floor point further right less than that.
    const direction = (Math.atan2(floorX - apexX, APEX_Y - floorY) * 180) / Math.PI
    style.value = {
      '--spotlight-apex-x': `${apexX}px`,
      '--spotlight-apex-y': `${APEX_Y}px`,
      '--spotlight-floor-x': `${floorX}px`,
      '--spotlight-floor-y': `${floorY}px`,
      '--spotlight-direction': `${direction}deg`,
    }
  }

  const update = useFrameRequest(updateSpotlight)

  function pointAt(fraction: number) {
    spotlightPointerFraction = clamp(fraction, 0, 1)
    update.request()
  }

  const page = () => layer.value?.parentElement
  useEventListener(page, 'pointermove', ({ clientX }: PointerEvent) => {
    const box = layer.value?.getBoundingClientRect()
    if (box?.width) pointAt((clientX - box.left) / box.width)
  })
  // From here on the light rests at the middle of the layer, not below the apex as before the
  // first move.
  useEventListener(page, 'pointerleave', () => pointAt(0.5))
  useResizeObserver([layer, sleeper], update.request)

  return style
}
