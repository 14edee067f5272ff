import type { EntryType } from '@shared/journal/records'
import { decodeHTML } from 'entities'

// Patterns, not parsers: a search goes through every word of the journal.
const HIDDEN = /<!--[^]*?-->|<(script|style)\b[^]*?<\/\1>/gi
const TAG = /<\/?([a-z][a-z\d]*)(?:\s(?:"[^"]*"|'[^']*'|[^"'<>])*|\/)?>/gi
const BLOCK_NAME = /^(?:p|div|br|hr|li|h\d|t[dh]|d[dt]|pre|blockquote)$/i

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
  const words = text
    .replace(HIDDEN, '')
    .replace(TAG, (_, name: string) => (BLOCK_NAME.test(name) ? ' ' : ''))
  return decodeHTML(type === 'html' ? words : withoutMarkdown(words))
}

/** Finds the phrase in any case, and with any run of white space for each of its blanks. */
export function phrasePattern(phrase: string): RegExp {
  const literal = phrase.trim().replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  return new RegExp(literal.replace(/\s+/g, '\\s+'), 'i')
}
