const NO_BREAK_SPACE = '\u00a0'

/** HTML collapses blanks at the edge of a run and in rows; no-break spaces hold their place. */
export function protectBlanks(text: string): string {
  return text
    .replace(/^ | $/g, NO_BREAK_SPACE)
    .replace(/ {2,}/g, (blanks) => ' '.padEnd(blanks.length, NO_BREAK_SPACE))
}

/** Undoes `protectBlanks`. A no-break space between two words is the writer's own, and stays. */
export function restoreBlanks(text: string): string {
  return text.replace(/^\u00a0|\u00a0$| \u00a0+/g, (blanks) => ' '.repeat(blanks.length))
}
