import { readTree } from './reader/readTree'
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
  parse(text: string): { metadata: string; root: LatexRoot } {
    const source = this.lexer(text)
    const start = documentStart(source)
    // A text without a document or a class, such as a chapter's, is all body.
    const isBody = start === source.length && !source.includes('\\documentclass')
    const body = isBody ? source : this.preprocessDoc(source.slice(start + BEGIN.length))
    return {
      metadata: isBody ? '' : this.getPreamble(source),
      root: { source, content: readTree(body, source) },
    }
  }

  lexer(text: string): string {
    return text.trim().replace(/\r\n?/g, '\n')
  }

  getPreamble(text: string): string {
    return text.slice(0, documentStart(text)).replace(/(^|\n)[ \t]*$/, '')
  }

  /** A document that breaks off is read as far as it goes. */
  preprocessDoc(text: string): string {
    const end = text.lastIndexOf(END)
    return end < 0 ? text : text.slice(0, end)
  }
}
