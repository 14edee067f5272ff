import { isDrawable } from '@shared/html/isDrawable'
import { addressesIn, isDrawing } from '@shared/html/pictureData'
import { LONGEST_DRAWING, timeToDraw } from '@shared/pictures/timeToDraw'

/** In milliseconds, for all drawings of a text. */
const LONGEST_DRAWINGS = 4 * LONGEST_DRAWING
const LONGEST_TRIES = 5000

/** A text can hold thousands of drawings, of which each is quickly drawn. */
function createBudget(): (address: string) => Promise<boolean> {
  const times = new Map<string, number>()
  const end = performance.now() + LONGEST_TRIES
  let left = LONGEST_DRAWINGS
  return async (address) => {
    const time =
      times.get(address) ?? (performance.now() < end ? await timeToDraw(address) : Infinity)
    times.set(address, time)
    if (time > Math.min(left, LONGEST_DRAWING)) return false
    left -= time
    return true
  }
}

/**
 * Leaves pictures whose data lie in the text out of it, if drawing them would hold the window up. The text must
 * lie in a document that loads no pictures.
 */
export async function dropHugePictures(content: Element): Promise<void> {
  const isAffordable = createBudget()
  for (const element of content.querySelectorAll('img, source, video')) {
    for (const name of ['src', 'srcset', 'poster']) {
      const value = element.getAttribute(name) ?? ''
      for (const address of name === 'srcset' ? addressesIn(value) : [value]) {
        if (!/^data:/i.test(address)) continue
        const isShown = isDrawing(address)
          ? await isAffordable(address)
          : await isDrawable(address, new Image())
        if (!isShown) element.removeAttribute(name)
      }
    }
  }
}
