import { isQuicklyDrawn } from '@shared/html/pictureData'
import { stillPicture } from '@shared/pictures/stillPicture'

/** Thousands of requests would hold the page up, and of so many the browser refuses the last. */
export const MOST_ASKED_FOR_AT_ONCE = 100

/** Keeps back what would hold the page up. The text must lie in a document that loads no pictures. */
export function holdPictures(content: Element): HTMLImageElement[] {
  const held: HTMLImageElement[] = []
  const pictures = content.querySelectorAll('img')
  for (const picture of pictures) {
    // The page would else answer nothing until all are drawn.
    picture.decoding = 'async'
    if (pictures.length > MOST_ASKED_FOR_AT_ONCE) picture.loading = 'lazy'
    const address = picture.getAttribute('src') ?? ''
    if (isQuicklyDrawn(address)) continue
    picture.dataset.held = address
    picture.removeAttribute('src')
    held.push(picture)
  }
  return held
}

/** One by one: the text can be read meanwhile, and may be left. */
export async function showPictures(pictures: HTMLImageElement[]): Promise<void> {
  for (const picture of pictures) {
    if (picture.isConnected) picture.src = (await stillPicture(picture.dataset.held ?? '')) ?? ''
  }
}

/**
 * Gives up those that have not come. The browser would go on waiting for them, and servers that never answer would
 * take all of its connections: no editor would open.
 */
export function dropPictures(content: Element): void {
  for (const picture of content.querySelectorAll('img')) {
    if (picture.complete) continue
    picture.removeAttribute('srcset')
    picture.removeAttribute('src')
  }
}

/** Puts the pictures themselves back into a copy of the text. */
export function restorePictures(copy: Element): void {
  for (const picture of copy.querySelectorAll('img')) {
    picture.removeAttribute('decoding')
    picture.removeAttribute('loading')
    if (picture.dataset.held) picture.setAttribute('src', picture.dataset.held)
    delete picture.dataset.held
  }
}
