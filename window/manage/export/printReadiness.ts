import { promiseTimeout } from '@vueuse/core'

const MAX_WAIT_MS = 20_000
const POLL_MS = 100
/** A drawn diagram still resizes its frame, and a mind map unfolds in an animation. */
const DIAGRAM_SETTLING_MS = 1000

/** A diagram that cannot be drawn shows an error sign, which counts as its drawing. */
const showsDrawing = (diagram: HTMLIFrameElement) =>
  !!diagram.contentDocument?.querySelector('svg > *')

/** Waits for the pictures, fonts and diagrams of a preview page, but not for ever. */
export async function untilDrawn(page: Document): Promise<void> {
  const diagrams = [...page.querySelectorAll('iframe')]
  // Out of sight they would not load at all.
  for (const diagram of diagrams) diagram.loading = 'eager'

  const isDrawn = () =>
    page.fonts.status === 'loaded' &&
    [...page.images].every((picture) => picture.complete) &&
    diagrams.every(showsDrawing)

  const deadline = Date.now() + MAX_WAIT_MS
  while (page.defaultView && !isDrawn() && Date.now() < deadline) await promiseTimeout(POLL_MS)
  if (diagrams.length > 0) await promiseTimeout(DIAGRAM_SETTLING_MS)
}
