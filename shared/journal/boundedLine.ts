export const LONGEST_LINE = 1000

export function boundedText(text: string, longest: number): string {
  // Half of a character would be none.
  return text.length > longest ? text.slice(0, longest).replace(/[\uD800-\uDBFF]$/, '') : text
}

/**
 * For a tag, an address or a name, which every list draws in full to find out where to cut it. The
 * bound is far above what people write, and far below what the window would freeze on.
 */
export const boundedLine = (text: string) => boundedText(text, LONGEST_LINE)
