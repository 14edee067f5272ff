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

export const LIGATURES = new Map([
  ['?`', '¿'],
  ['!`', '¡'],
  ['``', '“'],
  ["''", '”'],
  ['`', '‘'],
  ["'", '’'],
  ['---', '—'],
  ['--', '–'],
])

const LIGATURE = /[?!]`|`{1,2}|'{1,2}|-{2,3}/g

/** The characters that TeX prints for the signs that it joins. */
export function withLigatures(text: string): string {
  return text.replace(LIGATURE, (signs) => LIGATURES.get(signs)!)
}

/** In the order in which a CSS font family is tested: "sans-serif" contains "serif". */
export const FONT_FAMILIES = new Map([
  ['texttt', 'monospace'],
  ['textsf', 'sans-serif'],
  ['textrm', 'serif'],
])

export const SECTION_NAMES = ['section', 'subsection', 'subsubsection']

/** Environments that TeX reads line by line, up to their end. */
export const LISTINGS =
  `verbatim verbatim* Verbatim Verbatim* BVerbatim LVerbatim spverbatim semiverbatim alltt verbatimtab
  lstlisting minted comment acks filecontents filecontents* tcblisting luacode`.split(/\s+/)

export const LIST_TAGS = new Map([
  ['itemize', 'ul'],
  ['enumerate', 'ol'],
  ['description', 'dl'],
])

export function typeOf(node: ElementContent | undefined): string {
  return node?.type === 'element' ? attribute(node, 'dataType') : ''
}

export function commandOf(node: ElementContent | undefined): string {
  return node?.type === 'element' && typeOf(node) === 'command' ? attribute(node, 'command') : ''
}

function isDoubleBackslash(node: Element): boolean {
  return isTag(node, 'br') && /^(\\\*?)?$/.test(attribute(node, 'name'))
}

/** Begins an entry of a list, a slide's column or a motto, which can stand in no argument. */
export const ENTRY =
  /^\\(?:(?:bib)?item|question|(?:sub)*part|(?:[cC]orrect)?[cC]hoice|task|column|epigraph)(?![a-zA-Z@])/

/** TeX ends the paragraph at these, or prints nothing on their line, so that none is left to be ended. */
const ENDS_PARAGRAPH =
  /^\\(?:par|vskip|hrule|vfill?|(?:big|med|small)(?:skip|break)|(?:new|clear|cleardouble)page|columnbreak|bibliography|print(?:index|bibliography|(?:noidx|unsrt)?glossar(?:y|ies)|acronyms|nomenclature)|minitoc|titlepage|tableofcontents|listof[a-z]+|eject|endgraf)(?![a-zA-Z@])|^\\(?:if[a-zA-Z@]+|else|fi)$|^\{\\obeylines\b[^]*\}$(?<=\n\s*\})|(?:(?:\\par|\\(?:big|med|small)skip|\\end\{(?:verbatim|lstlisting|minted|quot(?:e|ation)|verse|center|itemize|enumerate|description)\*?\})\s*|\\vskip[^\\{}]*)\}$/

/** What an inline node does to the line that it stands in; undefined when it may print nothing. */
function effectOnLine(node: ElementContent): 'opens' | 'breaks' | 'endsParagraph' | undefined {
  if (node.type !== 'element') return node.value.trim() ? 'opens' : undefined
  if (isDoubleBackslash(node)) return 'breaks'
  if (node.tagName === 'img') return 'opens'
  const value = (name: string) => attribute(node, name)
  switch (node.tagName === 'span' && typeOf(node)) {
    case 'environment':
      return 'endsParagraph'
    case 'vskip':
      return value('name') === 'vspace' ? undefined : 'endsParagraph'
    case 'command':
    case 'group': {
      const source = value('command') || value('group')
      return ENTRY.test(source) || ENDS_PARAGRAPH.test(source) ? 'endsParagraph' : undefined
    }
    case 'def':
      return undefined
    case 'label':
      return value('name') === 'label' ? undefined : 'opens'
    case 'inline-tex':
    case 'symbol':
    case 'citation':
      return 'opens'
    default:
      return node.children.map(effectOnLine).findLast(Boolean)
  }
}

export const endsParagraph = (node: ElementContent) => effectOnLine(node) === 'endsParagraph'

/** Whether `\\` can be added to this inline content. TeX refuses it where no line has begun. */
export function leavesLineOpen(content: ElementContent[]): boolean {
  const last = content.findLast(effectOnLine)
  return last !== undefined && effectOnLine(last) === 'opens'
}

const isLine = (block?: Element) => isTag(block, 'p') && !typeOf(block)

export function isBlankLine(block?: Element): boolean {
  return isLine(block) && !block?.children.some((node) => node.type !== 'text' || node.value)
}

/** What may stand beside words in a line of print. */
const isInLine = (block?: Element) =>
  isTag(block, 'table') || (isLine(block) && !isBlankLine(block))

/** Whether a source holds both of these blocks in one line, one of them a table. */
export function sharesLine(block?: Element, next?: Element): boolean {
  return [block, next].every(isInLine) && [block, next].some((it) => isTag(it, 'table'))
}

/** Whether a blank line keeps a table that was made in the editor below a line, or above one. */
export function needsBlankLine(block?: Element, next?: Element): boolean {
  const isOwn = (it?: Element) => isTag(it, 'table') && attribute(it, 'joined') !== 'true'
  return sharesLine(block, next) && (isOwn(block) || isOwn(next))
}

/** Whether a line that begins like this comes below the one before it in any case. */
function startsBelow(content: ElementContent[]): boolean {
  const first = content.find((node) => typeOf(node) === 'group' || effectOnLine(node))
  if (first?.type === 'element' && typeOf(first) === 'group') {
    return /^\{(?:\s*\\[a-zA-Z]+)*\s*\\begin\b/.test(attribute(first, 'group'))
  }
  return first !== undefined && endsParagraph(first)
}

/** Whether the formatter ends the first of two blocks with `\\`, to keep them on lines of their own. */
export function needsLineBreak(line?: Element, next?: Element): boolean {
  if (!line || !next || !isLine(line) || !isLine(next) || isBlankLine(next)) return false
  return leavesLineOpen(line.children) && !startsBelow(next.children)
}
