const MARKER = String.raw`(?:>|\[\^[^\]\s]{1,999}\]:|(?:[-*+]|\d{1,9}[.)])(?=[ \t]))[ \t]*`
const RULE = String.raw`(?:-[ \t]*)+$|(?:\*[ \t]*)+$`
const TOO_DEEP = new RegExp(`^([ \\t]*(?:${MARKER}){50}\\d{0,9})(?=[-*+>.)[])(?!${RULE})`, 'gm')

/** No parser outlasts a line that opens some thousand quotations, lists or notes: the rest is its text. */
export function limitNesting(markdown: string): string {
  return markdown.replace(TOO_DEEP, '$1\\')
}
