/**
 * Turns the scroll position of a horizontal strip into flags for the two physical edges that hide
 * content, and those flags into a CSS gradient that fades only these edges.
 */
export interface StripEdges {
  /** More content lies beyond the left edge. */
  left: boolean
  right: boolean
}

interface StripMetrics {
  scrollLeft: number
  clientWidth: number
  scrollWidth: number
}

const START_TOLERANCE = 8
const END_TOLERANCE = 16

export function stripEdges(strip: StripMetrics, isRtl: boolean): StripEdges {
  // The position is negative in a right-to-left layout.
  const position = Math.abs(strip.scrollLeft)
  const scrolled = position > START_TOLERANCE
  // With clientWidth 300 and scrollWidth 600, position 283 still has more (599 < 600), but 284
  // does not.
  const hasMore = position + strip.clientWidth + END_TOLERANCE < strip.scrollWidth
  return isRtl ? { left: hasMore, right: scrolled } : { left: scrolled, right: hasMore }
}

export function edgeFadeMask({ left, right }: StripEdges): string {
  if (!left && !right) return 'none'
  const edge = (fades: boolean) => (fades ? 'transparent' : 'black')
  return `linear-gradient(to right, ${edge(left)}, black 6%, black 94%, ${edge(right)})`
}
