import { clamp } from '@vueuse/core'

const PICTURE_WAIT_MS = 1500
const FLIGHT = { duration: 560, easing: 'cubic-bezier(.22, .78, .2, 1)', fill: 'forwards' } as const

/** A totem's picture in the list, as it was when the totem was chosen. */
export interface FlightOrigin {
  source: string
  box: DOMRect
}

export function flightOriginOf(entry: HTMLElement): FlightOrigin | undefined {
  const picture = entry.querySelector('img')
  return picture ? { source: picture.src, box: picture.getBoundingClientRect() } : undefined
}

/** The item may lie out of view, where its pictures would not be fetched. */
async function loadPictures(item: HTMLElement, signal: AbortSignal) {
  const limit = AbortSignal.any([signal, AbortSignal.timeout(PICTURE_WAIT_MS)])
  const decoded = [...item.querySelectorAll('img')].map((picture) => {
    picture.src = picture.dataset.totemSrc ?? ''
    return picture.decode()
  })
  await Promise.race([
    Promise.allSettled(decoded),
    new Promise((resolve) => limit.addEventListener('abort', resolve)),
  ])
}

function keyframes(from: DOMRect, to: DOMRect): Keyframe[] {
  const at = (way: number, lift = 0) => {
    const mix = (side: 'left' | 'top' | 'width' | 'height') =>
      from[side] + (to[side] - from[side]) * way
    return {
      left: `${mix('left')}px`,
      top: `${mix('top') - lift}px`,
      width: `${mix('width')}px`,
      height: `${mix('height')}px`,
      rotate: lift ? '-3deg' : '0deg',
    }
  }
  const lift = clamp(0.18 * Math.abs(to.top - from.top), 20, 56)
  return [at(0), { ...at(0.55, lift), offset: 0.58 }, at(1)]
}

/** Flies a copy of the list's picture onto the item. Ends early, and quietly, when aborted. */
export async function flyTotemIn(item: HTMLElement, origin: FlightOrigin, signal: AbortSignal) {
  await loadPictures(item, signal)
  const target = item.getBoundingClientRect()
  if (signal.aborted || !target.width || !origin.box.width) return

  const copy = new Image()
  copy.src = origin.source
  copy.alt = ''
  Object.assign(copy.style, {
    position: 'fixed',
    zIndex: '3000',
    objectFit: 'contain',
    filter: 'drop-shadow(0 8px 12px rgb(0 0 0 / 0.25))',
    pointerEvents: 'none',
  })
  document.body.append(copy)
  const flight = copy.animate(keyframes(origin.box, target), FLIGHT)
  signal.addEventListener('abort', () => flight.cancel())
  await flight.finished.catch(() => {})
  // The copy stays until the item has been drawn in its place.
  requestAnimationFrame(() => copy.remove())
}
