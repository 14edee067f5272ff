import { markdownToHtml } from '@shared/text/markdownToHtml'
import DOMPurify from 'dompurify'

// Narrower than what an entry may hold: no classes, styles, media or addresses of the application.
const TAGS = `
  p br hr h1 h2 h3 h4 h5 h6 blockquote pre code ul ol li input
  table thead tbody tr th td a img strong b em i del s`
const PLAIN_ATTRIBUTES = ['alt', 'title', 'align', 'start', 'checked']
const OUTSIDE_ADDRESS = /^(?:https?:\/\/|mailto:)/i

const purifier = DOMPurify()

purifier.setConfig({
  ALLOWED_TAGS: TAGS.trim().split(/\s+/),
  ALLOWED_ATTR: [...PLAIN_ATTRIBUTES, 'href', 'src'],
  ADD_URI_SAFE_ATTR: PLAIN_ATTRIBUTES,
  ALLOWED_URI_REGEXP: OUTSIDE_ADDRESS,
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
})

purifier.addHook('afterSanitizeAttributes', (element) => {
  // The purifier lets an image keep a data address whatever the pattern says.
  if (!OUTSIDE_ADDRESS.test(element.getAttribute('src') ?? '')) element.removeAttribute('src')
  if (element.nodeName === 'A') {
    element.setAttribute('target', '_blank')
    element.setAttribute('rel', 'noopener noreferrer nofollow')
  }
  if (element.nodeName === 'INPUT') {
    element.setAttribute('type', 'checkbox')
    element.setAttribute('disabled', '')
  }
})

/** The HTML of a chat message, fit for `v-html`. */
export function renderMessageMarkdown(text: string): string {
  return purifier.sanitize(markdownToHtml(text))
}
