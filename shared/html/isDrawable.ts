const MAX_DRAWN_PIXELS = 0x3fff ** 2

/** What this needs of an `Image`: there are no DOM types here. */
interface UnseenPicture {
  src: string
  naturalWidth: number
  naturalHeight: number
  onload: unknown
  onerror: unknown
}

/**
 * A file of some kilobytes can hold a picture whose drawing holds the window up for a minute. A page
 * draws even the part that has arrived, so this is asked before the picture is in the page.
 */
export async function isDrawable(
  address: string,
  picture: UnseenPicture,
  maxPixels = MAX_DRAWN_PIXELS,
): Promise<boolean> {
  const read = new Promise((resolve) => (picture.onload = picture.onerror = resolve))
  picture.src = address
  await read
  return picture.naturalWidth * picture.naturalHeight <= maxPixels
}
