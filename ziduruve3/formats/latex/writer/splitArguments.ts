// TeX refuses paragraphs, entries of lists and code in the argument of a mark or a title.
import type { Element, ElementContent } from 'hast'
import { attribute, isTag, textOf } from '../../html/tree'
import { commandOf, endsParagraph, ENTRY, LISTINGS, typeOf } from '../vocabulary'
import type { Preamble } from './preamble'

const PARAGRAPH_OR_CODE = /\n[ \t]*\n|\\(?:par|verb)(?![a-zA-Z@])/

/** These marks print a box. It can hold other boxes, but ends no line or paragraph and prints no notes. */
const BOXING_MARKS = ['u', 'sup', 'sub', 'mark']
const BOX = /^\\begin\{(?:tabular|array|minipage|(?:tikz)?picture)/

const isEntry = (source: string, preamble: Preamble) =>
  ENTRY.test(source) || preamble.isOwnEntry(source)

/** They hold for all that follows, and would be forgotten where the braces of a mark end. */
const SETTINGS =
  `title subtitle author date affiliation institute address email keywords signature location
  telephone pagestyle thispagestyle frontmatter mainmatter backmatter appendix selectlanguage
  newcommand renewcommand providecommand begingroup endgroup input include`.split(/\s+/)
/** Part of a condition, which may skip no brace. */
const CONDITION = /^\\(?:if|(?:else|fi)(?![a-zA-Z@]))[^{]*(?:\{\})?$/

function isSetting(source: string): boolean {
  const [, name = ''] = /^\\([a-zA-Z@]+)/.exec(source) ?? []
  return SETTINGS.includes(name) || /^set./.test(name) || CONDITION.test(source)
}

const NOTE = /^\\(?:footnote|sidenote|margin(?:par|note)|todo)(?![a-zA-Z@])/

function endsMark(piece: ElementContent, node: Element, preamble: Preamble): boolean {
  if (piece.type !== 'element') return false
  const source = attribute(piece, typeOf(piece))
  const needsPage = isTag(piece, 'br') || endsParagraph(piece) || NOTE.test(source)
  // A link that ends between two paragraphs stops TeX, which then prints nothing.
  const isBoxed = isTag(node, 'a')
    ? endsParagraph(piece)
    : isTag(node, ...BOXING_MARKS) && needsPage
  const isCode = LISTINGS.some((name) => source.includes(`\\begin{${name}}`))
  if ((isBoxed && !BOX.test(source)) || isCode || isEntry(source, preamble)) return true
  return isSetting(source) || PARAGRAPH_OR_CODE.test(source)
}

/** How many letters boxes may hold in a row. TeX would print the rest beyond the paper's edge. */
const LONGEST_BOXES = new Map([
  ['u', 60],
  ['mark', 30],
])

function isTooLong(content: ElementContent[], tag: string): boolean {
  let length = 0
  let longest = 0
  function measure(nodes: ElementContent[], isBoxed: boolean) {
    for (const node of nodes) {
      if (node.type === 'element' && node.children.length > 0) {
        measure(node.children, isBoxed || node.tagName === tag)
        continue
      }
      length = isBoxed ? length + (textOf(node).length || 5) : 0
      longest = Math.max(longest, length)
    }
  }
  measure(content, false)
  return longest > (LONGEST_BOXES.get(tag) ?? Infinity)
}

const isBlankText = (node: ElementContent) => node.type === 'text' && !node.value.trim()

/** Ends marks in front of each piece that they cannot hold, and begins them anew behind it. */
export function splitMarks(content: ElementContent[], preamble: Preamble): ElementContent[] {
  const longBoxes = [...LONGEST_BOXES.keys()].filter((tag) => isTooLong(content, tag))

  function split(node: ElementContent, isByWord: boolean): ElementContent[] {
    if (node.type === 'text' && isByWord) {
      const words = node.value.split(/( +)/).filter(Boolean)
      return words.map((value) => ({ ...node, value }))
    }
    if (node.type !== 'element' || node.children.length === 0) return [node]
    const breaks = isByWord || longBoxes.includes(node.tagName)
    const parts: ElementContent[] = []
    let marked: Element | undefined
    for (const child of node.children.flatMap((it) => split(it, breaks))) {
      if (endsMark(child, node, preamble) || (breaks && isBlankText(child))) {
        parts.push(child)
        marked = undefined
      } else if (marked) marked.children.push(child)
      else parts.push((marked = { ...node, children: [child] }))
    }
    return parts
  }
  return content.flatMap((node) => split(node, false))
}

/** The words of a title, and what came to stand behind them but can only be printed below. */
export function splitTitle(node: Element, preamble: Preamble): ElementContent[][] {
  const end = node.children.findIndex(
    (child) => typeOf(child) === 'environment' || isEntry(commandOf(child), preamble),
  )
  return end > 0 ? [node.children.slice(0, end), node.children.slice(end)] : [node.children]
}
