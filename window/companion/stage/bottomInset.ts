/**
 * Draws a picture onto a canvas of at most 1024 pixels a side and searches its alpha values from
 * the last pixel upwards for the lowest row that is not fully transparent. Results are kept per
 * address as promises, so calls made at the same time share one load.
 */
const MAX_SIDE = 1024

const insets = new Map<string, Promise<number>>()

async function measure(address: string): Promise<number> {
  const image = new Image()
  // Without this, a picture from another origin would taint the canvas and `getImageData` would
  // throw.
  if (/^https?:\/\//.test(address)) image.crossOrigin = 'anonymous'
  image.src = address
  await image.decode()
  const scale = Math.min(1, MAX_SIDE / Math.max(image.naturalWidth, image.naturalHeight))
  const width = Math.max(1, Math.round(image.naturalWidth * scale))
  const height = Math.max(1, Math.round(image.naturalHeight * scale))
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
  if (!context) return 0
  context.drawImage(image, 0, 0, width, height)
  const { data } = context.getImageData(0, 0, width, height)
  for (let pixel = width * height - 1; pixel >= 0; pixel--) {
    // With a height of 100 and the lowest visible pixel in row 89, the answer is (100 - 89 - 1) /
    // 100 = 0.1.
    if (data[pixel * 4 + 3]) return (height - Math.floor(pixel / width) - 1) / height
  }
  return 0
}

/** The share of a picture's height that is empty at its bottom; 0 when it cannot be read. */
export function measureBottomInset(address: string): Promise<number> {
  const inset =
    insets.get(address) ??
    measure(address).catch(() => {
      // A failure is forgotten, so a later call tries again.
      insets.delete(address)
      return 0
    })
  insets.set(address, inset)
  return inset
}
