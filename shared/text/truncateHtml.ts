import { cutOut } from './cutOut'

const VOID_ELEMENT = /^(?:area|base|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/

/** Mails bring them, often longer than their words, and no reader sees what stands in them. */
const HIDDEN = { opening: /<(?:style|script|title)\b/i, closing: /<\/(?:style|script|title)\s*>/i }

const COMMENT = /(?<comment><!--.*?-->|<[!?](?!--)[^<>]*>)/
const TAG = /<(?<slash>\/?)(?<name>[a-z][\w:-]*)(?=[\s/>])(?:"[^"]*"|'[^']*'|[^"'>])*>/
const CHARACTER = /&#?\w+;|./
const TOKEN = new RegExp([COMMENT, TAG, CHARACTER].map((it) => it.source).join('|'), 'gisu')

/** How much of a text is read for each character that is kept, and for each tag. */
const SOURCE_PER_CHARACTER = 32
const LONGEST_TAG = 1000
const HALF_TAG = /<[^<>]*$/

/** Without tags that are too long. An expression overflows the stack at a picture of some megabytes. */
function shortPieces(html: string, length: number): string {
  let kept = ''
  for (let start = 0; start < html.length && kept.length < length;) {
    const next = html.indexOf('<', start + 1)
    const piece = html.slice(start, next < 0 ? undefined : next)
    const isLongTag = piece.startsWith('<') && piece.indexOf('>') > LONGEST_TAG
    kept += isLongTag ? piece.slice(piece.indexOf('>') + 1) : piece
    start += piece.length
  }
  return kept.slice(0, length)
}

/** A part that holds the first `length` characters of any text that people write. */
function beginningOf(html: string, length: number): string {
  const most = SOURCE_PER_CHARACTER * length
  if (html.length <= most) return html
  // A comment or the address of a picture can be megabytes long.
  const beginning = shortPieces(cutOut(html, /<!--/, /-->/), most)
  return beginning.replace(HALF_TAG, '') || beginning
}

const closersOf = (open: string[]) =>
  open
    .toReversed()
    .map((name) => `</${name}>`)
    .join('')

/**
 * Cuts after `length` characters outside tags and closes what is still open. It reads no further
 * than the cut and leaves the markup before it as written, neither of which a parser would do.
 */
export function truncateHtml(text: string, length: number): string {
  const html = beginningOf(cutOut(text, HIDDEN.opening, HIDDEN.closing), length)
  const open: string[] = []
  let count = 0
  for (const token of html.matchAll(TOKEN)) {
    const { comment, slash, name: tagName } = token.groups ?? {}
    const name = tagName?.toLowerCase()
    if (name && slash) {
      if (open.includes(name)) open.length = open.lastIndexOf(name)
    } else if (name) {
      if (!VOID_ELEMENT.test(name) && !token[0].endsWith('/>')) open.push(name)
    } else if (!comment && ++count === length) {
      return html.slice(0, token.index + token[0].length) + closersOf(open)
    }
  }
  return html === text ? text : html + closersOf(open)
}
