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

/** The words that a reader sees, without the markup around them. */
export function plainText(text: string, type: EntryType): string {
  const words = text.replace(HIDDEN, '').replace(BLOCK_TAG, ' ').replace(TAG, '')
  return decodeHTML(type === 'html' ? words : withoutMarkdown(words))
}

/** Finds the phrase in any case, and with any run of white space for each of its blanks. */
export function phrasePattern(phrase: string): RegExp {
  const literal = phrase.trim().replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  return new RegExp(literal.replace(/\s+/g, '\\s+'), 'i')
}
