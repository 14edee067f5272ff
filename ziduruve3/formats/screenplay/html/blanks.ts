import { rewriteText, textOf } from '../runs'
import type { InlineNode } from '../syntaxTree'

const NO_BREAK_SPACE = '\u00a0'

/**
 * HTML collapses blanks at the ends of a line and in rows; no-break spaces hold their place. A single
 * blank between two runs stays one, since the line may have to break there.
 */
export function protectBlanks(line: InlineNode[]): InlineNode[] {
  let rest = textOf(line).length
  let collapses = true
  return rewriteText(line, (text) => {
    rest -= text.length
    const begun = collapses ? text.replace(/^ /, NO_BREAK_SPACE) : text
    collapses = text.endsWith(' ')
    return (rest === 0 ? begun.replace(/ $/, NO_BREAK_SPACE) : begun).replace(/ {2,}/g, (blanks) =>
      ' '.padEnd(blanks.length, NO_BREAK_SPACE),
    )
  })
}

/** Undoes `protectBlanks`. A no-break space between two words is the writer's own, and stays. */
export function restoreBlanks(text: string): string {
  return text.replace(/^\u00a0|\u00a0$| \u00a0+/g, (blanks) => ' '.repeat(blanks.length))
}
