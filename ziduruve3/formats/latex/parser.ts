import { readBody } from './reader/readTree'
import type { LatexRoot } from './syntaxTree'

const BEGIN = '\\begin{document}'
const END = '\\end{document}'

/** The position of the first `\begin{document}` outside a comment, else the end of the text. */
function documentStart(text: string): number {
  for (const match of text.matchAll(/\\begin\{document\}|\\.|%.*/g)) {
    if (match[0] === BEGIN) return match.index
  }
  return text.length
}

/** Cuts the preamble off as text, and reads the body into a tree. */
export class LatexParser {
  /** Throws when the text holds no document that can be read. */
  parse(text: string): { metadata: string; root: LatexRoot } {
    const source = this.lexer(text)
    const body = this.preprocessDoc(source.slice(documentStart(source)))
    return { metadata: this.getPreamble(source), root: { source, content: readBody(body) } }
  }

  lexer(text: string): string {
    return text.trim().replace(/\r\n?/g, '\n')
  }

  getPreamble(text: string): string {
    return text.slice(0, documentStart(text)).replace(/(^|\n)[ \t]*$/, '')
  }

  preprocessDoc(text: string): string {
    const end = text.lastIndexOf(END)
    return end < 0 ? '' : text.slice(0, end + END.length)
  }
}
