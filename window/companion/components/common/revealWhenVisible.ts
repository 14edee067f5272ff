import type { Directive } from 'vue'

const IN_VIEW_CLASS = 'totem-furniture--in-view'
/** Before a picture that failed is asked for again. Each further failure doubles it. */
const RETRY_MS = 2000

const reveals = new WeakMap<HTMLElement, ReturnType<typeof createReveal>>()

function imagesOf(element: HTMLElement): HTMLImageElement[] {
  if (element instanceof HTMLImageElement) return element.dataset.totemSrc ? [element] : []
  return [...element.querySelectorAll<HTMLImageElement>('img[data-totem-src]')]
}

const hasSource = (image: HTMLImageElement) => image.getAttribute('src') === image.dataset.totemSrc
const hasEnded = (image: HTMLImageElement) => hasSource(image) && image.complete
const isDrawn = (image: HTMLImageElement) => image.naturalWidth > 0

function createReveal(element: HTMLElement) {
  let inView = false
  let ready = false
  let pause = RETRY_MS
  let retry: ReturnType<typeof setTimeout> | undefined

  function update() {
    const images = imagesOf(element)
    for (const image of images) {
      if (inView && !hasSource(image)) image.src = image.dataset.totemSrc ?? ''
    }
    // A frame is shown without a photo that cannot be had.
    ready ||= images.every(hasEnded) && images.some(isDrawn)
    element.classList.toggle(IN_VIEW_CLASS, inView && ready)
  }

  function fetchFailedAgain() {
    for (const image of imagesOf(element)) {
      if (hasEnded(image) && !isDrawn(image)) image.src = image.dataset.totemSrc ?? ''
    }
  }

  function noteFailure() {
    update()
    clearTimeout(retry)
    retry = setTimeout(fetchFailedAgain, pause)
    pause *= 2
  }

  const observer = new IntersectionObserver(
    (entries) => {
      inView = entries.at(-1)?.isIntersecting ?? false
      update()
    },
    { root: element.closest('[data-room-viewport]'), threshold: 0.01 },
  )
  observer.observe(element)
  // These events do not bubble, but they can be captured.
  element.addEventListener('load', update, true)
  element.addEventListener('error', noteFailure, true)

  function stop() {
    observer.disconnect()
    clearTimeout(retry)
    element.removeEventListener('load', update, true)
    element.removeEventListener('error', noteFailure, true)
  }

  return { update, stop }
}

/**
 * Fetches the `data-totem-src` of an element's images once it is inside the nearest
 * `data-room-viewport`, and marks it with a class while it is there and whole.
 */
export const vRevealWhenVisible: Directive<HTMLElement> = {
  mounted: (element) => void reveals.set(element, createReveal(element)),
  updated: (element) => reveals.get(element)?.update(),
  beforeUnmount: (element) => reveals.get(element)?.stop(),
}
