const VOID_ELEMENT = /^(?:area|base|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/

const COMMENT = /(?<comment><!--.*?-->)/
const TAG = /<(?<slash>\/?)(?<name>[a-z][\w:-]*)(?=[\s/>])(?:"[^"]*"|'[^']*'|[^"'>])*>/
const CHARACTER = /&#?\w+;|./
const TOKEN = new RegExp([COMMENT, TAG, CHARACTER].map((it) => it.source).join('|'), 'gisu')

/**
 * Cuts after `length` characters outside tags and closes what is still open. It reads no further
 * than the cut and leaves the markup before it as written, neither of which a parser would do.
 */
export function truncateHtml(html: string, length: number): string {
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
      const closers = open.toReversed().map((element) => `</${element}>`)
      return html.slice(0, token.index + token[0].length) + closers.join('')
    }
  }
  return html
}
