/** A canvas writes any opaque colour that it knows in the hash form. */
export function hashColor(name: string): string | undefined {
  if (!/^[a-z]+$/i.test(name)) return undefined
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return undefined
  context.fillStyle = 'transparent'
  context.fillStyle = name
  return context.fillStyle.startsWith('#') ? context.fillStyle : undefined
}
