import { promiseTimeout } from '@vueuse/core'

/** Longer than any one picture takes. A year of photos takes many times that. */
const MAX_PAUSE_MS = 20_000
const POLL_MS = 100
/** A drawn diagram still resizes its frame, and a mind map unfolds in an animation. */
const DIAGRAM_SETTLING_MS = 1000
/** Of well over a thousand pictures that it is asked for at once, the browser refuses the last. */
const ASKED_AGAIN_AT_ONCE = 200

/** A diagram that cannot be drawn shows an error sign, which counts as its drawing. */
const showsDrawing = (diagram: HTMLIFrameElement) =>
  !!diagram.contentDocument?.querySelector('svg > *')

/**
 * Waits for the pictures, fonts and diagrams of a preview page, for as long as more of them appear,
 * and then for its user.
 */
export async function untilPrintable(page: Document): Promise<void> {
  const diagrams = [...page.querySelectorAll('iframe')]
  // Out of sight they would not load at all.
  for (const part of [...diagrams, ...page.images]) part.loading = 'eager'

  const askedAgain = new Set<HTMLImageElement>()
  function countMissingPictures(): number {
    // Of each drawing, a still picture is made first.
    const coming = new Set(page.querySelectorAll('img[data-held]:not([src])'))
    const waiting = [...page.images].filter((picture) => !picture.complete || coming.has(picture))
    const refused = [...page.images].filter(
      (picture) =>
        picture.complete &&
        !picture.naturalWidth &&
        !askedAgain.has(picture) &&
        !coming.has(picture),
    )
    for (const picture of refused.slice(0, Math.max(0, ASKED_AGAIN_AT_ONCE - waiting.length))) {
      askedAgain.add(picture)
      picture.setAttribute('src', picture.getAttribute('src') ?? '')
    }
    return waiting.length + refused.length
  }

  const countMissing = () =>
    (page.fonts.status === 'loaded' ? 0 : 1) +
    countMissingPictures() +
    diagrams.filter((diagram) => !showsDrawing(diagram)).length

  let fewestMissing = Infinity
  let deadline = 0
  while (page.defaultView) {
    const missing = countMissing()
    if (missing === 0) break
    if (missing < fewestMissing) {
      fewestMissing = missing
      deadline = Date.now() + MAX_PAUSE_MS
    } else if (Date.now() > deadline) break
    await promiseTimeout(POLL_MS)
  }
  if (diagrams.length > 0) await promiseTimeout(DIAGRAM_SETTLING_MS)
  // The browser's dialog would take the focus from another program, and so keep the lock away.
  while (page.defaultView && !document.hasFocus()) await promiseTimeout(POLL_MS)
}
