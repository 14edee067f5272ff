/*
 * Turns the editor's HTML into a Markdown syntax tree. The parsed tree is first prepared in place:
 * formulas, references and citations get placeholder text, and inline code is stored in a
 * property, so that whitespace collapsing cannot touch them. The library then walks the tree and
 * calls the handlers below, which read those properties back. Preparation must therefore come
 * before conversion, and the two must agree on the property names.
 */
import type { Element, ElementContent, Nodes } from 'hast'
import { defaultHandlers, toMdast, type State } from 'hast-util-to-mdast'
import type { Code, InlineCode, ListItem, PhrasingContent, Root, RootContent } from 'mdast'
import { restoreAtoms } from '../../html/sources'
import {
  attribute,
  classesOf,
  element,
  isTag,
  parseHtml,
  rewriteElements,
  text,
  textOf,
} from '../../html/tree'
import { PAGE_BREAK_LINE } from '../joining'
import '../nodes'
import { splitLines } from '../splitLines'

const inlineAtoms = new Set(['inline-tex', 'reference', 'citation'])

export function toMarkdownTree(editorHtml: string): Root {
  const tree = parseHtml(editorHtml)
  restoreAtoms(tree)
  rewriteElements(tree, (node, parent) => {
    // Blanks beside an element without text would be collapsed away, and so would those in code.
    if (inlineAtoms.has(attribute(node, 'dataType'))) node.children = [text('atom')]
    else if (isTag(node, 'code') && !isTag(parent, 'pre')) {
      // Code around other elements is split, so `<code>a<img>b</code>` becomes a span holding
      // code, picture, code.
      if (node.children.some(isElement))
        return element('span', {}, node.children.flatMap(pieceOfCode))
      // The exact text is saved before the placeholder replaces it; the `code` handler reads it
      // from here.
      node.properties.dataCode = textOf(node)
      node.children = [text('code')]
    }
  })
  const handlers = { code, div, span, li, p, pre, sub: raised, sup: raised }
  const converted = toMdast(tree, { newlines: true, handlers })
  return converted.type === 'root' ? converted : { type: 'root', children: [converted] }
}

const isElement = ({ type }: Nodes) => type === 'element'

/** In Markdown, code ends before a formula or a picture, and goes on behind it. */
function pieceOfCode(piece: ElementContent): ElementContent[] {
  if (piece.type !== 'text') return [piece]
  const code = piece.value.trim()
  if (!code) return [piece]
  // The trimmed text occurs once in the value, so the split gives the blanks on both sides: " a b
  // " yields " " and " ", which end up outside the code element.
  const [before, after] = piece.value.split(code)
  return [text(before!), element('code', {}, [text(code)]), text(after!)]
}

function phrasingOf(state: State, node: Element): PhrasingContent[] {
  return state.all(node) as PhrasingContent[]
}

function div(state: State, node: Element): RootContent | RootContent[] {
  if (classesOf(node).includes('pageBreak')) return { type: 'html', value: PAGE_BREAK_LINE }
  const { dataType } = node.properties
  if (dataType === 'block-tex') {
    const value = attribute(node, 'tex')
    // A blank formula is dropped, but a kept one retains its own line breaks and indentation.
    return value.trim() ? { type: 'blockTex', value } : []
  }
  const name = attribute(node, 'name').trim()
  if (dataType === 'footnote' && name) {
    // Only the first direct paragraph supplies the note's text; a footnote without a name is
    // treated like a plain div.
    const paragraph = node.children.find((child) => isTag(child, 'p'))
    return { type: 'footnotex', name, children: paragraph ? phrasingOf(state, paragraph) : [] }
  }
  return state.toFlow(state.all(node))
}

function span(state: State, node: Element): RootContent | RootContent[] {
  const { dataType, wrapped } = node.properties
  if (!inlineAtoms.has(String(dataType))) return state.all(node)
  const value = attribute(node, dataType === 'inline-tex' ? 'tex' : 'name').trim()
  if (!value) return []
  if (dataType === 'citation') return { type: 'citation', value, wrapped: wrapped === 'true' }
  return { type: dataType === 'reference' ? 'reference' : 'inlineTex', value }
}

/** Markdown has no mark for these, and without one "10⁶" would become "106". Such a tag ends with its line. */
function raised(state: State, node: Element): RootContent[] {
  const tag = (value: string): RootContent => ({ type: 'html', value })
  // Each line gets its own pair of tags: `<sup>1<br>2</sup>` gives a tagged 1, a break and a
  // tagged 2. An empty line gets no tags but keeps its break.
  const lines = splitLines(phrasingOf(state, node)).map((line) =>
    line.length > 0 ? [tag(`<${node.tagName}>`), ...line, tag(`</${node.tagName}>`)] : [],
  )
  return lines.flatMap((line, index) => (index > 0 ? [{ type: 'break' }, ...line] : line))
}

function code(state: State, node: Element): InlineCode {
  const value = node.properties.dataCode
  return typeof value === 'string'
    ? { type: 'inlineCode', value }
    : (defaultHandlers.code!(state, node) as InlineCode)
}

function li(state: State, node: Element): ListItem {
  let checked: boolean | undefined
  const [first] = node.children
  if (node.properties.dataType === 'taskItem') {
    checked = node.properties.dataChecked === 'true'
    // The label holds the editor's checkbox, whose state `checked` already carries.
    node.children = node.children.filter((child) => !isTag(child, 'label'))
  } else if (isTag(first, 'input') && /^(checkbox|radio)$/.test(attribute(first, 'type'))) {
    checked = Boolean(first.properties.checked)
    // The input is removed because the library would otherwise write it as a second checkbox in
    // the text.
    node.children.shift()
  }
  return { type: 'listItem', checked, children: state.toFlow(state.all(node)) }
}

function p(state: State, node: Element): RootContent {
  return { type: 'paragraph', children: phrasingOf(state, node) }
}

function pre(_state: State, node: Element): Code {
  const code = node.children.find((child) => isTag(child, 'code')) ?? node
  const lang = classesOf(code)
    .find((name) => name.startsWith('language-'))
    ?.slice('language-'.length)
  const meta = attribute(node, 'meta') || attribute(node, 'dataMeta') || attribute(code, 'meta')
  // The text comes from the whole `pre`, even when a `code` child names the language. All line
  // breaks at its end are cut, so "a\n\n" becomes "a".
  return {
    type: 'code',
    lang,
    meta: meta.trim(),
    value: textOf(node).replace(/(?<![\r\n])[\r\n]+$/, ''),
  }
}
