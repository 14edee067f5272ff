import type { Directive } from 'vue'

const IN_VIEW_CLASS = 'totem-furniture--in-view'

const reveals = new WeakMap<HTMLElement, ReturnType<typeof createReveal>>()

function imagesOf(element: HTMLElement): HTMLImageElement[] {
  if (element instanceof HTMLImageElement) return element.dataset.totemSrc ? [element] : []
  return [...element.querySelectorAll<HTMLImageElement>('img[data-totem-src]')]
}

const hasSource = (image: HTMLImageElement) => image.getAttribute('src') === image.dataset.totemSrc
const isLoaded = (image: HTMLImageElement) =>
  hasSource(image) && image.complete && image.naturalWidth > 0

function createReveal(element: HTMLElement) {
  let inView = false
  let ready = false

  function update() {
    const images = imagesOf(element)
    for (const image of images) {
      if (inView && !hasSource(image)) image.src = image.dataset.totemSrc ?? ''
    }
    ready ||= images.length > 0 && images.every(isLoaded)
    element.classList.toggle(IN_VIEW_CLASS, inView && ready)
  }

  const observer = new IntersectionObserver(
    (entries) => {
      inView = entries.at(-1)?.isIntersecting ?? false
      update()
    },
    { root: element.closest('[data-room-viewport]'), threshold: 0.01 },
  )
  observer.observe(element)
  // A load event does not bubble, but it can be captured.
  element.addEventListener('load', update, true)

  function stop() {
    observer.disconnect()
    element.removeEventListener('load', update, true)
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
