import { escapeHtml } from '../html/escapeHtml'
import { TILDE_FENCE } from './tildeLines'

/**
 * To a parser and a browser each is a block or a mark of its own, and costs far more than a word. In a run of bars,
 * each begins another cell.
 */
const MARKS = /(?<=^[ \t>*+\-\d.)]{0,200})(?:[-+]|\d[.)])(?=\s|$)|<[a-z][^<>]*>|[#*_~`[<$!>]+|\|/gi
/** Of HTML within Markdown. Its attributes are no words, and its end costs nothing. */
const EMBEDDED_TAG = /<\/?[a-z][^<>]*>/gi
const END_TAG = /<\/[a-z][^<>]*>/gi
/** A lone carriage return ends a line too. */
const LINE_START = /(?<=\n|\r(?!\n))/
const FENCE = new RegExp(`^ {0,3}(\`{3,}(?!.*\`)|${TILDE_FENCE})`)
/** Of a script's tables. Tabs in front of a line only indent it. */
const CELL_END = /(?<=\S)\t/g
/** A parser repeats these in every block until they are closed, with all that stands in them. */
const REPEATED = 'a|b|big|code|em|font|i|nobr|s|small|strike|strong|tt|u'
/** The editor's cells each hold a paragraph, which costs no more than the words would without it. */
const ELEMENT = new RegExp(
  `<(?:/?(?:ul|(${REPEATED}))(?=[\\s/>])[^<>]*|(?!p\\b)[a-z]|(?<!<t[dh]\\b[^<>]*><)p\\b)`,
  'gi',
)
const TAG = /<[a-z][^<>]*>?|<[/!?][^<>]*>/gi
const TAG_INSIDE_LINE =
  /<\/?(?:a|b|code|del|em|font|i|ins|mark|s|small|span|strike|strong|sub|sup|u)(?=[\s>])[^<>]*>/gi

const MOST_PIECES = 10_000
/** A year of notes may hold more, but has words between them. */
const CHARACTERS_PER_PIECE = 5
/** Of a tag that is repeated. */
const CHARACTERS_PER_ELEMENT = 100

/** After each line, how many pieces there are up to its end. */
function countPieces(lines: string[]): number[] {
  let pieces = 0
  let fence = ''
  return lines.map((line) => {
    const [, marker = ''] = FENCE.exec(line) ?? []
    // Lines of code are cheap.
    if (!fence) pieces += 1 + (line.replace(END_TAG, '').match(MARKS)?.length ?? 0)
    if (!fence) fence = marker
    else if (marker.startsWith(fence)) fence = ''
    return pieces
  })
}

/** At each element, how many there are up to it. One of a task list counts twice: a box is drawn with it. */
function countElements(html: string): { index: number; total: number }[] {
  const elements: { index: number; total: number }[] = []
  const open: number[] = []
  let [total, repeated, isTask] = [0, 0, false]
  for (const { 0: tag, 1: repeatedName, index } of html.matchAll(ELEMENT)) {
    const isClosing = tag.startsWith('</')
    if (/^<\/?ul/i.test(tag)) isTask = /\btask/.test(tag)
    if (!isClosing) {
      total += (isTask ? 2 : 1) + Math.floor(repeated / CHARACTERS_PER_ELEMENT)
      elements.push({ index, total })
    }
    if (!repeatedName) continue
    if (!isClosing) open.push(tag.length)
    repeated += isClosing ? -(open.pop() ?? 0) : tag.length
  }
  return elements
}

const isTooMuch = (pieces: number, characters: number, most = MOST_PIECES) =>
  pieces > most && pieces * CHARACTERS_PER_PIECE >= characters

/**
 * Whether a text is hardly anything but marks and line ends, or elements. To draw it would keep the
 * window busy for many seconds.
 */
export function isDense(text: string, format: string, most = MOST_PIECES): boolean {
  if (format === 'md' || format === 'fountain') {
    const cells = format === 'fountain' ? (text.match(CELL_END)?.length ?? 0) : 0
    const pieces = (countPieces(text.split(LINE_START)).at(-1) ?? 0) + cells
    const words = format === 'md' ? text.replace(EMBEDDED_TAG, '') : text
    return isTooMuch(pieces, words.length, most)
  }
  if (format !== 'html' || text.length < most) return false
  const elements = countElements(text).at(-1)?.total ?? 0
  return elements > most && isTooMuch(elements, text.replace(TAG, '').length, most)
}

interface Limited {
  drawn: string
  /** The HTML of a block that shows the others as their source, or what was HTML as its words. */
  rest: string
}

const restBlock = (escaped: string) => `<pre><code>${escaped}</code></pre>`

/** Its characters are escaped already. */
const wordsOf = (html: string) =>
  html
    .replace(TAG_INSIDE_LINE, '')
    .replace(TAG, '\n')
    .replace(/\n\s+/g, '\n')
    .replaceAll('<', '&lt;')

/** Of a dense text, as much is drawn as takes no longer than others do. */
export function limitPieces(text: string, format: 'html' | 'md', most = MOST_PIECES): Limited {
  if (!isDense(text, format, most)) return { drawn: text, rest: '' }
  if (format === 'html') {
    const end = countElements(text).find(({ total }) => total > most)?.index
    return { drawn: text.slice(0, end), rest: restBlock(wordsOf(text.slice(end))) }
  }
  const lines = text.split(LINE_START)
  const drawnLines = countPieces(lines).findLastIndex((pieces) => pieces <= most) + 1
  return {
    drawn: lines.slice(0, drawnLines).join(''),
    rest: restBlock(escapeHtml(lines.slice(drawnLines).join(''))),
  }
}
