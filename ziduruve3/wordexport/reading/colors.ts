/** Those that old pages, mails and notes are written with. */
const NAMED = new Map([
  ['black', '#000000'],
  ['silver', '#c0c0c0'],
  ['gray', '#808080'],
  ['grey', '#808080'],
  ['white', '#ffffff'],
  ['maroon', '#800000'],
  ['red', '#ff0000'],
  ['purple', '#800080'],
  ['fuchsia', '#ff00ff'],
  ['magenta', '#ff00ff'],
  ['green', '#008000'],
  ['lime', '#00ff00'],
  ['olive', '#808000'],
  ['yellow', '#ffff00'],
  ['orange', '#ffa500'],
  ['navy', '#000080'],
  ['blue', '#0000ff'],
  ['teal', '#008080'],
  ['aqua', '#00ffff'],
  ['cyan', '#00ffff'],
])

function rgbToHex(channels: number[]): string {
  const digits = channels.map((channel) => Math.min(255, Math.round(channel)).toString(16))
  return `#${digits.map((pair) => pair.padStart(2, '0')).join('')}`
}

/** A CSS colour as "#rrggbb"; nothing for rare names, and for colours with transparency. */
export function hexColor(css: string): string | undefined {
  if (/^#[\da-f]{6}$/.test(css)) return css
  if (/^#[\da-f]{3}$/.test(css)) return css.replace(/[\da-f]/g, '$&$&')
  const named = NAMED.get(css)
  if (named) return named
  const channels = /^rgb\(([\d.,\s]+)\)$/.exec(css)?.[1]?.match(/\d+(\.\d+)?/g)
  return channels?.length === 3 ? rgbToHex(channels.map(Number)) : undefined
}
