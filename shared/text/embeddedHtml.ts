import type { Root } from 'mdast'
import { visit } from 'unist-util-visit'

const words = (text: string) => text.trim().split(/\s+/)

const SELF_ENDING = words('br hr img source col p li dt dd tr td th thead tbody tfoot colgroup')
const PAIRED = new Set(
  words(`
    a b i u s em strong del strike ins sub sup kbd span mark code font small picture
    abbr cite dfn samp var h1 h2 h3 h4 h5 h6 div pre blockquote ul ol dl table caption center
    section article aside header footer main nav address figure figcaption details summary`),
)

/** A whole tag with its name, or else a lone bracket. */
const TAG = /<\/?([a-z][a-z\d]*)(?=[\s/>])(?:"[^"]*"|'[^']*'|[^"'<>])*>|</gi

/**
 * The tags that are markup in this document. Any other, such as "<grin>", "<script>" or a
 * "<pre>" that nothing closes, is the writer's own text: as markup it would swallow what follows.
 */
export function markupTags(tree: Root): Set<string> {
  const tags = new Set(SELF_ENDING)
  visit(tree, 'html', ({ value }) => {
    for (const [tag, name = ''] of value.toLowerCase().matchAll(TAG)) {
      if (tag.startsWith('</') && PAIRED.has(name)) tags.add(name)
    }
  })
  return tags
}

/** The HTML with every other bracket escaped; undefined when it does not begin with markup. */
export function asMarkup(html: string, tags: Set<string>): string | undefined {
  const escaped = html
    .trim()
    .replace(TAG, (tag, name = '') =>
      tags.has(name.toLowerCase()) ? tag : tag.replaceAll('<', '&lt;'),
    )
  return escaped.startsWith('<') ? escaped : undefined
}
