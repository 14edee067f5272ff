const TOO_DEEP = /^([ \t]*(?:(?:>|[-*+](?=[ \t]))[ \t]*){50})(?=[-*+>])(?![-*+ \t]*$)/gm

/** No parser outlasts a line that opens some thousand quotations or lists: the rest is its text. */
export function limitNesting(markdown: string): string {
  return markdown.replace(TOO_DEEP, '$1\\')
}
