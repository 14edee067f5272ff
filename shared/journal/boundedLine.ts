export const LONGEST_LINE = 1000

/**
 * For a tag, an address or a name, which every list draws in full to find out where to cut it. The
 * bound is far above what people write, and far below what the window would freeze on.
 */
export function boundedLine(text: string): string {
  // Half of a character would be none.
  return text.length > LONGEST_LINE
    ? text.slice(0, LONGEST_LINE).replace(/[\uD800-\uDBFF]$/, '')
    : text
}
