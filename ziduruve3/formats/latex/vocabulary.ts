// What the converter and the formatter must agree on.
import type { Element, ElementContent } from 'hast'
import { attribute, isTag } from '../html/tree'

export const NO_BREAK_SPACE = '\u00a0'
/** Stands for an explicit blank: `\ ` or `\space`. */
export const FIGURE_SPACE = '\u2007'

/** Characters written with a backslash in front. */
export const ESCAPED_CHARACTERS = [...'%${}_#&']

/** Characters written as a control word, by its name. */
export const NAMED_CHARACTERS = new Map(
  Object.entries({
    P: '¶',
    S: '§',
    dag: '†',
    ddag: '‡',
    pounds: '£',
    copyright: '©',
    textbar: '|',
    textgreater: '>',
    textless: '<',
    texttrademark: '™',
    textregistered: '®',
    textexclamdown: '¡',
    textquestiondown: '¿',
    textbackslash: '\\',
    textasciitilde: '~',
    textasciicircum: '^',
  }),
)

/** Longer sequences stand before their own beginnings. */
export const LIGATURES = new Map([
  ['``', '“'],
  ["''", '”'],
  ['`', '‘'],
  ["'", '’'],
  ['---', '—'],
  ['--', '–'],
])

/** In the order in which a CSS font family is tested: "sans-serif" contains "serif". */
export const FONT_FAMILIES = new Map([
  ['texttt', 'monospace'],
  ['textsf', 'sans-serif'],
  ['textrm', 'serif'],
])

export const SECTION_NAMES = ['section', 'subsection', 'subsubsection']

export const LIST_TAGS = new Map([
  ['itemize', 'ul'],
  ['enumerate', 'ol'],
  ['description', 'dl'],
])

export function typeOf(node: ElementContent | undefined): string {
  return node?.type === 'element' ? attribute(node, 'dataType') : ''
}

export function isDoubleBackslash(node: ElementContent | undefined): node is Element {
  return isTag(node, 'br') && /^(\\\*?)?$/.test(attribute(node, 'name'))
}

const MAY_PRINT_NOTHING = new Set(['command', 'environment', 'group', 'def', 'vskip'])

function setsText(node: ElementContent): boolean {
  if (node.type !== 'element') return node.value.trim() !== ''
  if (typeOf(node) === 'label') return attribute(node, 'name') !== 'label'
  if (typeOf(node) && node.tagName === 'span') return !MAY_PRINT_NOTHING.has(typeOf(node))
  return node.tagName === 'img' || node.children.some(setsText)
}

/**
 * Whether `\\` can be added to this inline content. TeX refuses it where no line has begun,
 * so after content that may print nothing it is only written where the author put it.
 */
export function leavesLineOpen(content: ElementContent[]): boolean {
  const last = content.findLast((node) => node.type !== 'text' || node.value.trim())
  return !isDoubleBackslash(last) && typeOf(last) !== 'environment' && content.some(setsText)
}
