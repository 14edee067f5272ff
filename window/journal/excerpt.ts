import { boundedPreview, PREVIEW_LENGTH } from '@shared/journal/entryFields'
import type { EntryType } from '@shared/journal/records'
import { limitPieces } from '@shared/text/limitPieces'
import { sanitizeHtml } from '@window/services/sanitizeHtml'
import { shallowRef } from 'vue'

/** What parts words for their reader. */
const PARTING = `p, div, br, img, ul, ol, li, dl, dt, dd, h1, h2, h3, h4, h5, h6, blockquote, pre, td, th,
  caption, figcaption, summary, center, section, article, aside, header, footer`

/** Many times what stands in a preview. */
const MOST_PIECES = 1000

/** In plain text, "10⁶" would be "106". */
const DIGITS = { sup: '⁰¹²³⁴⁵⁶⁷⁸⁹', sub: '₀₁₂₃₄₅₆₇₈₉' }

/** The Markdown parser is large, and many journals never need it. */
const markdownToHtml = shallowRef<(text: string) => string>()

async function loadMarkdownParser(): Promise<void> {
  markdownToHtml.value = (await import('@shared/text/markdownToHtml')).markdownToHtml
}

function toHtml(text: string, type: EntryType): string {
  if (type === 'html') return text
  if (!markdownToHtml.value) loadMarkdownParser().catch(console.error)
  return markdownToHtml.value?.(text) ?? ''
}

const tidy = (text: string | null | undefined) => (text ?? '').replace(/\s+/g, ' ').trim()

interface Previewed {
  previewText: string
  type: EntryType
  text?: string | null
}

/** To Markdown, "2021. 3. 5." is a list in a list in a list. To its reader it is one date. */
const opensItem = (item: Element) =>
  !item.previousElementSibling &&
  tidy(item.parentElement?.closest('li')?.textContent).startsWith(tidy(item.textContent))

/** A stored preview of HTML does not tell that it was cut, often in the middle of a word. */
const withEllipsis = (words: string) => `${words.replace(/\s+\S{0,24}$/, '')}…`

/** An entry's opening heading and first words, as plain text. Reactive. */
export function excerptOf({ previewText, type, text: whole }: Previewed) {
  // A template's content is inert: its pictures are not fetched.
  const template = document.createElement('template')
  const html = toHtml(boundedPreview(previewText ?? '', type), type)
  template.innerHTML = sanitizeHtml(limitPieces(html, 'html', MOST_PIECES).drawn)
  const { content } = template
  const isCut =
    type === 'html' &&
    whole?.trim() !== previewText &&
    [...(content.textContent ?? '')].length >= PREVIEW_LENGTH
  for (const block of content.querySelectorAll(PARTING)) {
    block.before(' ')
    block.after(' ')
  }
  for (const item of content.querySelectorAll('li + li, li li')) {
    if (!opensItem(item)) item.before(' · ')
  }
  for (const list of content.querySelectorAll('ol[start]')) {
    list.querySelector('li')?.prepend(`${list.getAttribute('start')}. `)
  }
  for (const [tag, digits] of Object.entries(DIGITS)) {
    for (const element of content.querySelectorAll(tag)) {
      element.textContent = element.textContent.replace(/\d/g, (digit) => digits.charAt(+digit))
    }
  }

  const heading = content.querySelector('h1, h2, h3, h4, h5, h6')
  const title = tidy(heading?.textContent)
  const words = tidy(content.textContent)
  const text = isCut ? withEllipsis(words) : words
  return text.startsWith(title)
    ? { title, body: text.slice(title.length).trim() }
    : { title: '', body: text }
}
