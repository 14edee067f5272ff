// What each key of `toggle`, `insert`, `update` and `remove` does to the document.
import {
  type ChainedCommands,
  type Command,
  createNodeFromContent,
  findParentNode,
} from '@tiptap/core'
import { NodeSelection, Selection } from '@tiptap/pm/state'
import { repairHtml } from '../../formats/html/repair/repairHtml'
import { formatOf } from '../../setup/word/source'
import { isScriptAddress } from '../../formats/html/vocabulary'
import { leaveNode } from '../../setup/base/typeBesideNodes'
import { insertBlock } from '../../setup/shared/insertBlock'
import { withoutBrackets } from '../../setup/word/markdown/citationName'
import { tableSize, type KeyAction, type KeyTable } from '../keyTable'

/** The text is no place for a picture's data. An entry from elsewhere keeps what it has. */
export const isEmbedded = (source: string) => source.startsWith('data:')

const HOLDS_BLOCKS = /<(p|div|h[1-6r]|[uo]l|blockquote|pre|table)\b/i

/** A selected picture, formula or listing is no text to write over: what is inserted goes behind it. */
const leave: Command = ({ tr }) => Boolean(leaveNode(tr))

export const besideNode = (chain: ChainedCommands): ChainedCommands => chain.focus().command(leave)

/**
 * A block inserted in a cell would tear the table in two, and over a selected block it would replace
 * it: it goes on a new line below either.
 */
export function belowTable(chain: ChainedCommands): ChainedCommands {
  return chain.focus().command(({ tr, commands }) => {
    const { selection } = tr
    const table = findParentNode(({ type }) => type.name === 'table')(selection)
    const isBlockSelected = selection instanceof NodeSelection && selection.node.isBlock
    if (!table && !isBlockSelected) return Boolean(leaveNode(tr))
    const below = table ? table.pos + table.node.nodeSize : selection.to
    return commands.insertContentAt(below, { type: 'paragraph' })
  })
}

/** A block without words of its own is no text to write over the selected ones: it goes behind them. */
export const behindWords = (chain: ChainedCommands): ChainedCommands =>
  belowTable(
    chain.command(({ tr }) => {
      const { selection } = tr
      if (!selection.empty && !(selection instanceof NodeSelection))
        tr.setSelection(Selection.near(selection.$to, -1))
      return true
    }),
  )

function insertLink(chain: ChainedCommands, href: string, text: string) {
  if (!href || isScriptAddress(href)) return null
  const marks = [{ type: 'link', attrs: { href } }]
  return chain.command(leave).insertContent({ type: 'text', text, marks })
}

/** Setting the attributes of a type that this document's format lacks does nothing. */
function setAttribute(type: string, name: string, clean = (text: string) => text): KeyAction {
  return (chain, { first, editor }) =>
    first && editor.schema.nodes[type]
      ? chain.updateAttributes(type, { [name]: clean(first) })
      : null
}

const heading =
  (level: 1 | 2 | 3 | 4 | 5 | 6): KeyAction =>
  (chain) =>
    chain.focus().toggleHeading({ level })
const bold: KeyAction = (chain) => chain.focus().toggleBold()
const italic: KeyAction = (chain) => chain.focus().toggleItalic()
const strike: KeyAction = (chain) => chain.focus().toggleStrike()
const highlight: KeyAction = (chain, { first: color }) =>
  color ? chain.focus().setHighlight({ color }) : chain.focus().unsetHighlight()

export const TOGGLES: KeyTable = {
  h1: heading(1),
  h2: heading(2),
  h3: heading(3),
  h4: heading(4),
  h5: heading(5),
  h6: heading(6),
  p: (chain) => chain.focus().setParagraph(),
  b: bold,
  strong: bold,
  i: italic,
  em: italic,
  strike,
  del: strike,
  s: strike,
  u: (chain) => chain.focus().toggleUnderline(),
  code: (chain) => chain.focus().toggleCode(),
  codeblock: (chain) => chain.focus().toggleCodeBlock(),
  highlight,
  mark: highlight,
  color: (chain, { first }) => (first ? chain.focus().setColor(first) : chain.focus().unsetColor()),
  a(chain, { first: href, editor }) {
    const isNew = href && editor.state.selection.empty && !editor.isActive('link')
    if (isNew) return insertLink(chain, href, href)
    // A link without an address could not be read back.
    return href ? chain.focus().toggleLink({ href }) : chain.focus().unsetLink()
  },
  ul: (chain) => chain.focus().toggleBulletList(),
  ol: (chain) => chain.focus().toggleOrderedList(),
  task: (chain) => chain.focus().toggleTaskList(),
  blockquote: (chain) => chain.focus().toggleBlockquote(),
}

export const INSERTIONS: KeyTable = {
  hr: (chain) => behindWords(chain).command(insertBlock({ type: 'horizontalRule' }, true)),
  pagebreak: (chain) => behindWords(chain).setPageBreak(),
  img: (chain, { first: src, second: alt }) =>
    isEmbedded(src) ? null : besideNode(chain).setImage({ src, alt }),
  table: (chain, { first, second }) =>
    behindWords(chain).insertTable({
      rows: tableSize(first),
      cols: tableSize(second),
      withHeaderRow: true,
    }),
  tr: (chain) => chain.focus().addRowAfter(),
  td: (chain) => chain.focus().addColumnAfter(),
  a: (chain, { first, second }) => insertLink(chain, first, second || first),
  blocktex: (chain, { first }) => (first ? belowTable(chain).setBlockTex(first) : null),
  tex: (chain, { first }) => (first ? besideNode(chain).setInlineTex(first) : null),
  reference: (chain, { first }) =>
    first ? besideNode(chain).insertReference(withoutBrackets(first)) : null,
  footnote: (chain, { first }) =>
    first ? belowTable(chain).insertFootnote(withoutBrackets(first)) : null,
  citation: (chain, { first }) =>
    first ? besideNode(chain).insertCitation(withoutBrackets(first)) : null,
  content(chain, { first: html, editor }) {
    // Given as a string, markup that comes to plain text would be inserted as its source.
    const content = createNodeFromContent(
      repairHtml(html, formatOf(editor.schema)),
      editor.schema,
      {
        parseOptions: { preserveWhitespace: 'full' },
      },
    )
    return (HOLDS_BLOCKS.test(html) ? belowTable(chain) : besideNode(chain))
      .insertContent(content)
      .scrollIntoView()
  },
}

export const UPDATES: KeyTable = {
  img: (chain, { first: src, second: alt }) =>
    src && !isEmbedded(src) ? chain.updateAttributes('image', { src, alt }) : null,
  a: (chain, { first: href }) =>
    href ? chain.focus().extendMarkRange('link').setLink({ href }) : chain.unsetLink(),
  blocktex: setAttribute('blockTex', 'tex'),
  tex: setAttribute('inlineTex', 'tex'),
  reference: setAttribute('reference', 'name', withoutBrackets),
  footnote: (chain, { first, editor }) =>
    first && editor.schema.nodes.footnote
      ? chain.updateFootnote({ name: withoutBrackets(first) })
      : null,
  citation: (chain, { first, second }) =>
    first ? chain.updateCitation(first, second !== 'nowrap') : null,
  codeblock(chain, { first, second, editor }) {
    // A diagram whose language changes is none any more.
    const drawn = `renderAs=${editor.getAttributes('codeBlock').language}`
    const language = first.trim().replaceAll(' ', '') || null
    return chain.updateAttributes('codeBlock', {
      language,
      meta: (language && second.replace(drawn, '').trim()) || null,
    })
  },
}

export const REMOVALS: KeyTable = {
  tr: (chain) => chain.focus().deleteRow(),
  td: (chain) => chain.focus().deleteColumn(),
}
