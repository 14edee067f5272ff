import { escapeHtml } from '@shared/html/escapeHtml'
import { markdownToHtml } from '@shared/text/markdownToHtml'
import DOMPurify from 'dompurify'

// Narrower than what an entry may hold: no classes, styles, media or addresses of the application.
// A picture is a link: what the service reads can make it answer with an address that holds the
// journal's words, and loading it would tell them to somebody else.
const TAGS = `
  p br hr h1 h2 h3 h4 h5 h6 blockquote pre code ul ol li input
  table thead tbody tr th td a strong b em i del s wbr`
const PLAIN_ATTRIBUTES = ['title', 'align', 'start', 'checked']
const OUTSIDE_ADDRESS = /^(?:https?:\/\/|mailto:)/i

const purifier = DOMPurify()

purifier.setConfig({
  ALLOWED_TAGS: TAGS.trim().split(/\s+/),
  ALLOWED_ATTR: [...PLAIN_ATTRIBUTES, 'href'],
  ADD_URI_SAFE_ATTR: PLAIN_ATTRIBUTES,
  ALLOWED_URI_REGEXP: OUTSIDE_ADDRESS,
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
})

/** The browser would need minutes to lay out a word of some ten thousand letters or accents. */
const LONG_WORD = /\S{1000}(?=\S)/u

// What it parts off is the next node to be sanitised.
purifier.addHook('uponSanitizeElement', (node) => {
  if (!(node instanceof Text)) return
  const word = LONG_WORD.exec(node.data)
  if (!word) return
  const rest = node.splitText(word.index + word[0].length)
  rest.before(node.ownerDocument.createElement('wbr'))
})

purifier.addHook('uponSanitizeElement', (node) => {
  if (!(node instanceof Element) || node.localName !== 'img') return
  const address = node.getAttribute('src') ?? ''
  if (!OUTSIDE_ADDRESS.test(address)) return
  const link = node.ownerDocument.createElement('a')
  link.href = address
  link.textContent = node.getAttribute('alt') || address
  node.after(link)
})

purifier.addHook('afterSanitizeAttributes', (element) => {
  if (element.nodeName === 'A') {
    element.setAttribute('target', '_blank')
    element.setAttribute('rel', 'noopener noreferrer nofollow')
  }
  if (element.nodeName === 'INPUT') {
    element.setAttribute('type', 'checkbox')
    element.setAttribute('disabled', '')
  }
})

/** A reply is some thousand letters long. What follows these is shown as its source. */
const MOST_DRAWN = 20_000
/** The browser takes many seconds for half a million letters, above all where their direction changes. */
const MOST_SHOWN = 100_000
/** The cells of a table of some hundred rows. A talk opens with dozens of replies at once. */
const MOST_PIECES = 2000

/** The HTML of a chat message, fit for `v-html`. */
export function renderMessageMarkdown(text: string): string {
  const lineEnd = text.length > MOST_DRAWN ? text.lastIndexOf('\n', MOST_DRAWN) : -1
  const end = lineEnd < 0 ? MOST_DRAWN : lineEnd
  const rest = text.slice(end, MOST_SHOWN) + (text.length > MOST_SHOWN ? '…' : '')
  const drawn = markdownToHtml(text.slice(0, end), MOST_PIECES)
  return purifier.sanitize(drawn + (rest && `<pre>${escapeHtml(rest)}</pre>`))
}
