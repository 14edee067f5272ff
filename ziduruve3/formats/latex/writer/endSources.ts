// Terms, notes and addresses are written as source, but people type them like any other words.
import type { Element, Parents } from 'hast'
import { attribute, isTag, rewriteElements } from '../../html/tree'
import type { Tokenizer } from '../reader/tokens'
import { escapeSigns, isWholeArgument } from '../sourceText'

const ARGUMENTS = ['attribute', 'src', 'raw', 'rawlabel', 'id', 'prefix', 'suffix']
const PIECES = [...ARGUMENTS, 'group', 'command', 'environment']

/** As in `Coffee $3`: no formula ends there. */
const holdsLooseSign = (words: string) =>
  !isWholeArgument(words) || words.split('$').length % 2 === 0

/** Whether that is printed as words, in which `&`, `#` and `_` mean themselves. */
function isPhrase(node: Element, name: string, source: string): boolean {
  const isPrinted =
    ['prefix', 'suffix'].includes(name) || (name === 'attribute' && isTag(node, 'li'))
  return isPrinted && !/[\\$]/.test(source)
}

/** A percent sign would make a comment of whatever is written behind the piece. */
function withoutOpenComment(source: string, tokenizer: Tokenizer): string {
  const lastLine = source.lastIndexOf('\n') + 1
  if (!source.includes('%', lastLine)) return source
  for (let position = 0; position < source.length;) {
    const { kind, end } = tokenizer.at(source, position)
    if (kind === 'blank' && end === source.length) {
      const blank = Math.max(position, lastLine)
      return source.slice(0, blank) + escapeSigns(source.slice(blank), /\\[^]|%/g)
    }
    position = end
  }
  return source
}

/** Lets no piece go on in the text behind it, which would be lost. */
export function endSources(tree: Parents, tokenizer: Tokenizer): void {
  rewriteElements(tree, (node) => {
    for (const name of PIECES) {
      const source = attribute(node, name)
      if (!source) continue
      const isWords = ARGUMENTS.includes(name) && !source.includes('\\') && holdsLooseSign(source)
      const written = isWords
        ? escapeSigns(source, /[%${}]/g)
        : withoutOpenComment(source, tokenizer)
      node.properties[name] = isPhrase(node, name, source)
        ? escapeSigns(written, /\\[^]|[&#_]/g)
        : written
    }
  })
}
