import { blankOf, type Token, type Tokenizer } from './tokens'

/** What has been opened, with the brackets that wait in it for the next closing one. */
interface Opened {
  closer: string
  start: number
  brackets: number[]
}

const CLOSERS = new Map([
  ['{', '}'],
  ['\\(', '\\)'],
  ['\\[', '\\]'],
])
const CLOSING = new Set(CLOSERS.values())
const ENDS_WITH_PARAGRAPH = ['$', '\\)']

function writtenName({ kind, name }: Token): string {
  return kind === 'symbol' ? `\\${name}` : name
}

interface Delimiters {
  /** What closes each brace, bracket, formula and environment, by the position where it opens. */
  closers: Map<number, Token>
  /** What closes nothing, and "}" also for a brace that is never closed. */
  loose: Set<string>
}

/** One pass over the source, so that nothing is ever tried and read again. */
export function matchDelimiters(source: string, tokenizer: Tokenizer): Delimiters {
  const closers = new Map<number, Token>()
  const loose = new Set<string>()
  const opened: Opened[] = [{ closer: '', start: -1, brackets: [] }]
  const awaited = new Map<string, number>()
  const innermost = () => opened.at(-1)!

  function open(closer: string, start: number) {
    opened.push({ closer, start, brackets: [] })
    awaited.set(closer, (awaited.get(closer) ?? 0) + 1)
  }
  function drop(): Opened {
    const last = opened.pop()!
    awaited.set(last.closer, awaited.get(last.closer)! - 1)
    return last
  }
  /** Whatever was opened inside and not closed stays without a pair. */
  function close(closer: string, token: Token) {
    if (!awaited.get(closer)) {
      loose.add(closer)
      return
    }
    let last = drop()
    while (last.closer !== closer) {
      if (last.closer === '}') loose.add('}')
      last = drop()
    }
    closers.set(last.start, token)
  }
  /** Two dollar signs are a display's, unless the first ends a formula in the line. */
  function shift(token: Token): Token {
    const { closer } = innermost()
    const isDouble = closer !== '$' && source.startsWith('$$', token.start)
    const sign = isDouble ? { ...token, name: '$$', end: token.start + 2 } : token
    if (closer === sign.name) close(closer, sign)
    else open(sign.name, sign.start)
    return sign
  }

  for (let position = 0; position < source.length;) {
    const token = tokenizer.at(source, position)
    position = token.end
    const name = writtenName(token)
    if (token.kind === 'blank') {
      if (blankOf(source.slice(token.start, token.end)) !== '\n\n') continue
      while (ENDS_WITH_PARAGRAPH.includes(innermost().closer)) drop()
      innermost().brackets = []
    } else if (token.kind === 'begin' || token.kind === 'end') {
      const closer = `\\end{${token.name}}`
      if (token.kind === 'begin') open(closer, token.start)
      else close(closer, token)
    } else if (token.kind !== 'special' && token.kind !== 'symbol') continue
    else if (name === '$') position = shift(token).end
    else if (name === '[') innermost().brackets.push(token.start)
    else if (name === ']') {
      for (const start of innermost().brackets) closers.set(start, token)
      innermost().brackets = []
    } else if (CLOSERS.has(name)) open(CLOSERS.get(name)!, token.start)
    else if (CLOSING.has(name)) close(name, token)
  }
  if (awaited.get('}')) loose.add('}')
  return { closers, loose }
}
