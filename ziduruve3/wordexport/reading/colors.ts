function rgbToHex(channels: number[]): string {
  const digits = channels.map((channel) => Math.min(255, Math.round(channel)).toString(16))
  return `#${digits.map((pair) => pair.padStart(2, '0')).join('')}`
}

/** A CSS colour as "#rrggbb"; nothing for names, and for colours with transparency. */
export function hexColor(css: string): string | undefined {
  if (/^#[\da-f]{6}$/.test(css)) return css
  if (/^#[\da-f]{3}$/.test(css)) return css.replace(/[\da-f]/g, '$&$&')
  const channels = /^rgb\(([\d.,\s]+)\)$/.exec(css)?.[1]?.match(/\d+(\.\d+)?/g)
  return channels?.length === 3 ? rgbToHex(channels.map(Number)) : undefined
}
