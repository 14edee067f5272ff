import type { EntryType } from '@shared/journal/records'
import { cutOut } from '@shared/text/cutOut'
import { limitAccents } from '@shared/text/limitAccents'
import { TILDE_FENCE } from '@shared/text/tildeLines'
import { decodeHTML } from 'entities'

// Patterns, not parsers: a search goes through every word of the journal.
const HIDDEN: [opening: RegExp, closing: RegExp][] = [
  [/<!--/, /-->/],
  [/<script\b/i, /<\/script>/i],
  [/<style\b/i, /<\/style>/i],
]
const tagNamed = (name: string) =>
  new RegExp(`</?(?:${name})(?:\\s(?:"[^"]*"|'[^']*'|[^"'<>])*|/)?>`, 'gi')
const BLOCK_TAG = tagNamed('p|div|br|hr|li|h[1-6]|t[dh]|d[dt]|pre|blockquote')
/** A date such as "12. May" begins a list, too, as soon as it has been through the editor. */
const FIRST_NUMBER = /<ol start="(\d+)">/g
const TAG = tagNamed('[a-z][a-z0-9]*')

const FENCE = new RegExp(`^[ \\t]*(?:\`{3}|${TILDE_FENCE}).*$`, 'gm')
const LINK = /!?\[([^[\]]*)\]\([^()]*(?:\([^()]*\)[^()]*)?\)/g
const LINE_MARKS = /^(?:[ \t]*(?:>|#{1,6} |[-*+] (?:\[[ xX]\] )?))+/gm
const INLINE_MARKS = /\\([!-/:-@[-`{-~])|\*+(?=\S)|(?<=\S)\*+|~~|`+|\b_+|(?<!_)_+\b/g

function withoutMarkdown(text: string): string {
  return text
    .replace(FENCE, '')
    .replace(LINK, '$1')
    .replace(LINE_MARKS, '')
    .replace(INLINE_MARKS, '$1')
}

/** Most texts hold none of these, and a look for them is far cheaper than the work itself. */
const HAS_VARIANTS =
  /[\u00ad\u00c0-\u024f\u0300-\u036f\u0386-\u1fff\u200b-\u200f\u2018-\u201f\u202a-\u202e\u2060-\u2069\u3099\u309a\ufb00-\ufb06\ufeff]/

/** Accents, Hebrew points and Arabic vowel signs, and the stroke that only lengthens a word. */
const ACCENTS = /[\u0300-\u036f\u0591-\u05bd\u05bf-\u05c7\u0640\u064b-\u065f\u0670]/g

/** Soft hyphens, joiners and marks of direction, which come with texts from web pages. */
const INVISIBLE = /[\u00ad\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g

/** Letters that are no others with an accent, and ligatures, which come with texts from PDF files. */
const PLAIN_LETTERS: Record<string, string> = {
  ß: 'ss',
  ẞ: 'ss',
  æ: 'ae',
  œ: 'oe',
  ø: 'o',
  ł: 'l',
  đ: 'd',
  ð: 'd',
  þ: 'th',
  ı: 'i',
  ﬀ: 'ff',
  ﬁ: 'fi',
  ﬂ: 'fl',
  ﬃ: 'ffi',
  ﬄ: 'ffl',
  ﬅ: 'st',
  ﬆ: 'st',
}
const HAS_PLAIN_LETTERS = new RegExp(`[${Object.keys(PLAIN_LETTERS).join('')}]`, 'gi')

/** One form for what a reader takes for the same: few type the accents and the curved quotation marks. */
function uniform(text: string): string {
  const parts = limitAccents(text).normalize('NFD')
  return parts
    .replace(ACCENTS, '')
    .replace(INVISIBLE, '')
    .normalize()
    .replace(HAS_PLAIN_LETTERS, (letter) => PLAIN_LETTERS[letter.toLowerCase()] ?? letter)
    .replace(/[‘’]/g, "'")
    .replace(/[“”„]/g, '"')
}

/** In Latin script, the accented letters and the marks between ASCII are always the same few. */
const BEYOND_ASCII = /[\u0080-\uffff]+/g
const IS_OTHER_SCRIPT = /[\u0080-\uffff]{7}/
const known = new Map<string, string>()
const MOST_KNOWN = 10_000

function uniformPart(part: string): string {
  let form = known.get(part)
  if (form === undefined) {
    if (known.size >= MOST_KNOWN) known.clear()
    form = uniform(part)
    known.set(part, form)
  }
  return form
}

/** As `uniform`, in a fraction of the time for most texts. */
function quicklyUniform(text: string): string {
  if (!HAS_VARIANTS.test(text)) return text
  return IS_OTHER_SCRIPT.test(text) ? uniform(text) : text.replace(BEYOND_ASCII, uniformPart)
}

/** The words that a reader sees, without the markup around them. */
function plainText(text: string, type: EntryType): string {
  const visible = HIDDEN.reduce((rest, marks) => cutOut(rest, ...marks), text)
  const words = visible.replace(FIRST_NUMBER, ' $1. ').replace(BLOCK_TAG, ' ').replace(TAG, '')
  return quicklyUniform(decodeHTML(type === 'html' ? words : withoutMarkdown(words)))
}

/** Finds the phrase in any case, and with any run of white space for each of its blanks. */
export function phraseFinder(phrase: string): (text: string, type: EntryType) => boolean {
  const literal = quicklyUniform(phrase.trim()).replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  const pattern = new RegExp(literal.replace(/\s+/g, '\\s+'), 'i')
  // In "5*3" the star is a word's own, though elsewhere it would be a mark of Markdown.
  const hasMarks = /[*_~`]/.test(phrase)
  return (text, type) =>
    pattern.test(plainText(text, type)) ||
    (hasMarks && type !== 'html' && pattern.test(quicklyUniform(text)))
}
