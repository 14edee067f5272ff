/** In CSS pixels around a picture, beyond which its light does not reach. */
export const GLOW_REACH = 14

/** By their pictures' addresses. All totems of a kind have one size. */
const glows = new Map<string, HTMLCanvasElement>()

/** Paints what `filter` makes of a picture. It is made once, since it costs far more than a picture. */
export function paintGlow(
  light: HTMLCanvasElement,
  picture: HTMLImageElement,
  filter: string,
  pixelRatio: number,
): void {
  const [reach, width, height] = [GLOW_REACH, picture.width, picture.height].map((length) =>
    Math.round(length * pixelRatio),
  ) as [number, number, number]
  light.width = width + 2 * reach
  light.height = height + 2 * reach
  let glow = glows.get(picture.src)
  if (glow?.width !== light.width) {
    glow = document.createElement('canvas')
    glow.width = light.width
    glow.height = light.height
    const context = glow.getContext('2d')
    if (context) context.filter = filter
    context?.drawImage(picture, reach, reach, width, height)
    glows.set(picture.src, glow)
  }
  light.getContext('2d')?.drawImage(glow, 0, 0)
}
