import type { EntryType } from '@shared/journal/records'
import { decodeHTML } from 'entities'

// Patterns, not parsers: a search goes through every word of the journal.
const HIDDEN = /<!--[^]*?-->|<(script|style)\b[^]*?<\/\1>/gi
const tagNamed = (name: string) =>
  new RegExp(`</?(?:${name})(?:\\s(?:"[^"]*"|'[^']*'|[^"'<>])*|/)?>`, 'gi')
const BLOCK_TAG = tagNamed('p|div|br|hr|li|h[1-6]|t[dh]|d[dt]|pre|blockquote')
const TAG = tagNamed('[a-z][a-z0-9]*')

const FENCE = /^[ \t]*(?:```|~~~).*$/gm
const LINK = /!?\[([^[\]]*)\]\([^()]*(?:\([^()]*\)[^()]*)?\)/g
const LINE_MARKS = /^(?:[ \t]*(?:>|#{1,6} |[-*+] (?:\[[ xX]\] )?|\d+[.)] ))+/gm
const INLINE_MARKS = /\\([!-/:-@[-`{-~])|\*+(?=\S)|(?<=\S)\*+|~~|`+|\b_+|_+\b/g

function withoutMarkdown(text: string): string {
  return text
    .replace(FENCE, '')
    .replace(LINK, '$1')
    .replace(LINE_MARKS, '')
    .replace(INLINE_MARKS, '$1')
}

/** Most texts hold none of these, and a look for them is far cheaper than the work itself. */
const HAS_VARIANTS = /[İı\u0300-\u036f\u0590-\u1fff\u3099\u309a]/

/** One form for letters that are stored in several, and for the i that Turkish writes in two. */
function uniform(text: string): string {
  return HAS_VARIANTS.test(text) ? text.normalize().replace(/[İı]|i\u0307/g, 'i') : text
}

/** The words that a reader sees, without the markup around them. */
function plainText(text: string, type: EntryType): string {
  const words = text.replace(HIDDEN, '').replace(BLOCK_TAG, ' ').replace(TAG, '')
  return uniform(decodeHTML(type === 'html' ? words : withoutMarkdown(words)))
}

/** Finds the phrase in any case, and with any run of white space for each of its blanks. */
export function phraseFinder(phrase: string): (text: string, type: EntryType) => boolean {
  const literal = uniform(phrase.trim()).replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  const pattern = new RegExp(literal.replace(/\s+/g, '\\s+'), 'i')
  // In "5*3" the star is a word's own, though elsewhere it would be a mark of Markdown.
  const hasMarks = /[*_~`]/.test(phrase)
  return (text, type) =>
    pattern.test(plainText(text, type)) ||
    (hasMarks && type !== 'html' && pattern.test(uniform(text)))
}
