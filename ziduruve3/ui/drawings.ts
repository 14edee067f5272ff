import { isDrawing } from '@shared/html/pictureData'
import { stillDrawing } from '@shared/pictures/stillDrawing'

/** Keeps the drawings of a text back, which must lie in a document that loads no pictures. */
export function holdDrawings(content: Element): HTMLImageElement[] {
  const pictures = [...content.querySelectorAll('img')].filter((picture) =>
    isDrawing(picture.getAttribute('src') ?? ''),
  )
  for (const picture of pictures) {
    picture.dataset.drawing = picture.getAttribute('src') ?? ''
    picture.removeAttribute('src')
  }
  return pictures
}

/** One by one: the text can be read meanwhile, and may be left. */
export async function showDrawings(pictures: HTMLImageElement[]): Promise<void> {
  for (const picture of pictures) {
    if (picture.isConnected) picture.src = (await stillDrawing(picture.dataset.drawing ?? '')) ?? ''
  }
}

/** Puts the drawings themselves back into a copy of the text. */
export function restoreDrawings(copy: Element): void {
  for (const picture of copy.querySelectorAll<HTMLImageElement>('img[data-drawing]')) {
    picture.setAttribute('src', picture.dataset.drawing ?? '')
    delete picture.dataset.drawing
  }
}
