// Operations on LaTeX source that must respect its escapes, comments and braces.

export const ESCAPE_OR_COMMENT = /\\.|%.*/g

export function withoutComments(source: string): string {
  return source.replace(ESCAPE_OR_COMMENT, (match) => (match.startsWith('%') ? '' : match))
}

/** Puts a backslash before the signs that have none. The pattern also matches whole escapes. */
export function escapeSigns(source: string, signs: RegExp): string {
  return source.replace(signs, (sign) => (sign.length > 1 ? sign : `\\${sign}`))
}

/** Ends a comment on the last line, which would swallow whatever is written next. */
export function closeComment(source: string): string {
  const lastLine = source.slice(source.lastIndexOf('\n') + 1)
  return withoutComments(lastLine) === lastLine ? source : `${source}\n`
}

/** Code without the empty lines around it. */
export function trimLines(code: string): string {
  return code.replace(/^([ \t]*\n)+/, '').trimEnd()
}

const SHORTHANDS = /\\usepackage\s*(?:\[[^\]]*\]\s*)?\{[^}]{0,500}\b(?:babel|n?german)\b/

/** Whether a language package gives `"` and other signs a meaning. */
export function hasShorthands(document: string): boolean {
  return SHORTHANDS.test(document)
}

const endMarker = (name: string, end: string) =>
  new RegExp(`(\\\\end\\{${name.replace('*', '\\*')} *)${end}`, 'g')

/** Verbatim text ends at its first `\end{name}`, so one in the text itself is written `\end{name }`. */
export function hideEndMarkers(name: string, text: string): string {
  return text.replace(endMarker(name, '}'), '$1 }')
}

export function showEndMarkers(name: string, text: string): string {
  return text.replace(endMarker(name, ' }'), '$1}')
}

/** Like `trim`, but a final control space keeps its blank. */
export function trimSource(source: string): string {
  const trimmed = source.trim()
  let backslashes = 0
  while (trimmed.at(-1 - backslashes) === '\\') backslashes++
  return backslashes % 2 === 1 ? `${trimmed} ` : trimmed
}

/** Where the argument that opens there is closed; -1 when it is not. */
export function closingDelimiter(source: string, open: number, most = source.length): number {
  const closer = source[open] === '[' ? ']' : '}'
  let depth = 0
  for (let position = open; position < Math.min(source.length, most); position++) {
    const character = source[position]
    if (character === '\\') position++
    else if (character === '{') depth++
    else if (character === '}') depth--
    if (depth === 0 && character === closer) return position
  }
  return -1
}

/** Whether the text can stand between braces. */
export function isWholeArgument(text: string): boolean {
  return closingDelimiter(`{${text}}`, 0) === text.length + 1
}

/** An optional argument. Braces hide a closing bracket in the text, which would end it early. */
export function bracketed(text: string): string {
  return text.replace(/\{.*\}/s, '').includes(']') ? `[{${text}}]` : `[${text}]`
}

/** The entries of an option list, given with its brackets. */
export function optionEntries(options: string): string[] {
  return options.trim().slice(1, -1).split(',')
}

export const LANGUAGE_OPTION = /^(\s*language\s*=)(.*)$/s

/** A slide that holds verbatim text only compiles with the option "fragile". */
export function handleFragileInFrame(args: string): string {
  if (args.includes('fragile')) return args
  const title = args.includes('{') ? args.indexOf('{') : args.length
  const options = args.slice(0, title).search(/\[(?!<)/)
  return options < 0
    ? `${args.slice(0, title)}[fragile]${args.slice(title)}`
    : `${args.slice(0, options)}[fragile,${args.slice(options + 1)}`
}
