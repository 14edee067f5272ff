interface Item {
  /** In an ordered list. */
  number?: number
  /** In a list of tasks. */
  checked?: boolean
  /** Only what stands below its own words was copied. */
  isCut?: boolean
}

/** An item as plain text: what goes on below its first line stands under that. */
export function itemLines(lines: string[], { number, checked, isCut }: Item): string[] {
  const bullet = number === undefined ? '- ' : `${number}. `
  const marker = checked === undefined ? bullet : checked ? '[x] ' : '[ ] '
  const indentation = ' '.repeat(marker.length)
  return lines.map((line, index) => (index === 0 && !isCut ? marker : indentation) + line)
}
