const COLORED = '[style*="--own-color"]'

/** A browser copies also the background that a word does not have. */
const isSeen = (color: string) => color && !/^(?:transparent|rgba\(.*, 0\))$/.test(color)

/**
 * A text's own colours were chosen for white paper. At night the style sheet makes them readable, and
 * needs them by names of their own for that: a copied text keeps the colours that it has.
 */
export function noteOwnColors(root: HTMLElement): void {
  const colored = root.querySelectorAll<HTMLElement>(
    '[style*="color"], [style*="background"], [color], [bgcolor]',
  )
  for (const element of colored) {
    const { style } = element
    // Mails colour their buttons so, and the white words on them.
    style.backgroundColor ||= element.getAttribute('bgcolor') ?? ''
    // The words may have their colour from further out, where it is no good without this background.
    const hasBackground = isSeen(style.backgroundColor)
    const isOnOuter = hasBackground && element.parentElement?.closest(COLORED)
    const color = style.color || element.getAttribute('color') || (isOnOuter && 'inherit')
    if (color) style.setProperty('--own-color', color)
    if (hasBackground) style.setProperty('--own-background', style.backgroundColor)
  }
}
