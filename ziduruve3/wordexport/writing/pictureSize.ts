export interface Size {
  width: number
  height: number
}

const EMU_PER_PIXEL = 9525
/** The text width of the default page. */
const LARGEST_SIDE = 5_731_510 / EMU_PER_PIXEL
/** For a picture that the browser cannot measure. */
const UNKNOWN_SIZE: Size = { width: 300, height: 300 }

function fitImageToPage({ width, height }: Size): Size {
  const scale = Math.min(1, LARGEST_SIDE / Math.max(width, height))
  const pixels = (side: number) => Math.max(1, Math.trunc(side * scale))
  return { width: pixels(width), height: pixels(height) }
}

/** In pixels. A side that the document leaves at 0 follows from the picture's own proportions. */
export function placedSize(given: Size, measured: Size): Size {
  const natural = measured.width > 0 && measured.height > 0 ? measured : UNKNOWN_SIZE
  const scale = given.width / natural.width || given.height / natural.height || 1
  return fitImageToPage({
    width: given.width || natural.width * scale,
    height: given.height || natural.height * scale,
  })
}
