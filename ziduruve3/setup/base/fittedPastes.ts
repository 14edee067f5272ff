import { Extension } from '@tiptap/core'
import {
  Fragment,
  type Node,
  type NodeType,
  type ResolvedPos,
  type Schema,
  Slice,
} from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { adoptAtom, sourceOf } from '../../formats/html/sources'
import { element, textOf } from '../../formats/html/tree'
import { type Place, goesBelow } from './belowElement'
import {
  HOLDERS,
  areWholeLines,
  isBeforeLine,
  isOfCells,
  lineOf,
  linesAbove,
  linesIn,
  openedLines,
  withItemsOf,
  withLastLine,
} from './wholeLines'

/** Scripts have no breaks within a line. */
export function joinedLines(lines: Fragment[], schema: Schema): Fragment {
  const between = () => schema.nodes.hardBreak?.create() ?? schema.text(' ')
  const inline = lines.flatMap((line) => [between(), ...line.content])
  return Fragment.from(inline.slice(1))
}

/** Where a cell holds a single paragraph, the core wraps each line in a cell, and those would replace others. */
function withoutOwnCells(slice: Slice): Slice {
  const role = slice.content.firstChild?.type.spec.tableRole
  if (role !== 'cell' && role !== 'header_cell') return slice
  const lines = slice.content.content.flatMap((cell) => cell.content.content)
  return new Slice(Fragment.from(lines), 1, 1)
}

const isBeforeWords = ({ $to }: Place) => $to.parentOffset < $to.parent.content.size

function hasWordsBeside(place: Place): boolean {
  const { parent, parentOffset } = place.$from
  return parent.isTextblock && (parentOffset > 0 || isBeforeWords(place))
}

/** Code is isolating, so the core leaves a piece of it closed that comes from a page, which also ends its last line. */
function lineOfCode({ content, openStart }: Slice, place: Place): Fragment | undefined {
  const only = content.childCount === 1 ? content.firstChild : null
  const text = only?.type.spec.code ? only.textContent : ''
  // One that was selected here up to the next line keeps its end before another line.
  const line = openStart > 0 && isBeforeLine(place) ? text : text.replace(/\n$/, '')
  return line && !line.includes('\n') ? only?.content.cut(0, line.length) : undefined
}

/** Only the words of a piece of one line. The core would make a heading, an item or code of the line before which it is pasted. */
function withoutBlock(slice: Slice, place: Place): Slice {
  const code = lineOfCode(slice, place)
  if (code) return new Slice(code, 0, 0)
  let { content } = slice
  for (let open = Math.min(slice.openStart, slice.openEnd); open > 0; open--) {
    const only = content.childCount === 1 ? content.firstChild : null
    if (only?.isTextblock) return new Slice(only.content, 0, 0)
    content = only?.content ?? Fragment.empty
  }
  return slice
}

export const besideWords = (slice: Slice, place: Place): Slice => {
  const opened = openedLines(slice, place)
  return hasWordsBeside(place) ? withoutBlock(opened, place) : opened
}

/**
 * Sub-items that were copied without theirs are items, except in a list that is as deep. The core would part them
 * from those that follow.
 */
function withWholeItems(slice: Slice, level = 1): Slice {
  const { content, openStart, openEnd } = slice
  const list = content.firstChild
  const inner = list?.firstChild?.firstChild
  const isDeeper = openStart > 2 * level + 1
  const isParted = isDeeper && list!.childCount > 1 && list!.firstChild!.childCount === 1
  if (!isParted || inner?.firstChild?.type !== list!.firstChild!.type) return slice
  const items = inner.content.append(list!.content.cut(list!.firstChild!.nodeSize))
  const lifted = content.replaceChild(0, list!.copy(items))
  return withWholeItems(new Slice(lifted, openStart - 2, openEnd), level)
}

function listLevel($from: ResolvedPos): number {
  const depths = Array.from({ length: $from.depth }, (_, depth) => depth)
  return depths.filter((depth) => $from.node(depth).type.isInGroup('list')).length
}

/** Whether words or items of the same list follow. */
const isWithinList = (place: Place) =>
  isBeforeWords(place) || place.$from.indexAfter(-2) < place.$from.node(-2).childCount

/**
 * Points, numbers and tasks that are pasted into a list go on with its own kind. The core would nest them there.
 * Below other lines, they are a list of their own, and tasks stay done.
 */
function inListOf(place: Place, slice: Slice): Slice {
  const { $from } = place
  const list = $from.depth > 2 ? $from.node(-2) : null
  if (!list?.type.isInGroup('list') || $from.index(-1) > 0) return slice
  const { content } = slice.content
  const other = content.findIndex(({ type }) => !type.isInGroup('list'))
  const isAllItems = other < 0 || (other > 0 && isWithinList(place))
  const end = isAllItems ? content.length : other
  const lines = [...content.slice(0, end).map(withItemsOf(list)), ...content.slice(end)]
  // The items that follow join the last of the pasted lists, and stay what they are.
  const last = lines.at(-1)!
  if (other > 0 && isAllItems && last.type.isInGroup('list'))
    lines.splice(-1, 1, list.type.create(null, last.content))
  return new Slice(Fragment.from(lines), slice.openStart, slice.openEnd)
}

/** Lines that are pasted into a list are items, as if they were typed there. Only at its end may others follow it. */
function itemsOf(slice: Slice, place: Place): Slice | undefined {
  const { $from } = place
  const item = $from.node(-1).type
  const isInItem = ['listItem', 'taskItem'].includes(item.name) && $from.index(-1) === 0
  const isList = ({ firstChild }: Node) => firstChild?.type === item
  const { content, openStart, openEnd } = withWholeItems(slice)
  const areItems = isWithinList(place) && isList(content.firstChild!)
  const fits = (line: Node) => line.type === $from.parent.type || (areItems && isList(line))
  if (!isInItem || content.childCount < 2 || !content.content.every(fits)) return undefined
  const items = content.content.flatMap((line) =>
    isList(line) ? line.children : item.create(null, line),
  )
  const opened = (edge: Node, open: number) => (isList(edge) ? Math.max(open - 1, 0) : open + 1)
  return new Slice(
    Fragment.from(items),
    opened(content.firstChild!, openStart),
    opened(content.lastChild!, openEnd),
  )
}

/** Headings and quoted lines are plain among the lines of a list or quotation. The core would nest them there. */
function plainLines({ content }: Slice, { $from }: Place): Slice | undefined {
  const line = $from.parent.type
  const isProse = ({ type, isTextblock }: Node) =>
    type.name === 'blockquote' || (isTextblock && !type.spec.code)
  const isAmongLines = HOLDERS.includes($from.node(-1).type.name)
  if (!isAmongLines || !content.content.every(isProse)) return undefined
  if (content.content.every(({ type }) => type === line)) return undefined
  const lines = linesIn(content).map((words) => lineOf(line, words))
  return new Slice(Fragment.from(lines), 1, 1)
}

const DATA_TYPES: Partial<Record<string, string>> = {
  inlineTex: 'inline-tex',
  blockTex: 'block-tex',
}

/** What a break, a formula or another leaf is in plain text. */
export function leafText(leaf: Node): string {
  const { toText } = leaf.type.spec
  if (toText) return toText({ node: leaf })
  const dataType = DATA_TYPES[leaf.type.name] ?? leaf.type.name
  const atom = element('span', { ...leaf.attrs, dataType, wrapped: String(leaf.attrs.wrapped) })
  adoptAtom(atom)
  return sourceOf(atom) ?? textOf(atom)
}

/** Code takes the words of each line. Other blocks would tear it in two, and photos are no words. */
function linesOfCode(slice: Slice, schema: Schema): Slice {
  let hasPhoto = false
  slice.content.descendants(({ type }) => void (hasPhoto ||= type.name === 'image'))
  if (hasPhoto) return slice
  const lines = linesIn(slice.content).map((line) => line.textBetween(0, line.size, '\n', leafText))
  const text = lines.join('\n')
  return text ? new Slice(Fragment.from(schema.text(text)), 0, 0) : slice
}

/** What stands only in a block of its own kind, as a line of a speech, is a plain line outside of that. */
function topLines(slice: Slice, top: Node): Slice {
  const { contentMatch } = top.type
  const isInner = ({ type }: Node) => type.isTextblock && !contentMatch.matchType(type)
  const { content, openStart, openEnd } = slice
  if (!content.content.some(isInner)) return slice
  const lines = content.content.map((block) =>
    isInner(block) ? contentMatch.defaultType!.create(null, block.content) : block,
  )
  return new Slice(Fragment.from(lines), openStart, openEnd)
}

/** A speech of which only the name was copied gets an empty line: the core completes only what is open. */
function withWholeBlocks(slice: Slice): Slice {
  const { content, openStart, openEnd } = slice
  const blocks = content.content.map((block, index) => {
    const isLast = index === content.childCount - 1
    const isOpen = (index === 0 && openStart > 0) || (isLast && openEnd > 0)
    const isWhole = isOpen || block.type.validContent(block.content)
    return isWhole ? block : (block.type.createAndFill(block.attrs, block.content) ?? block)
  })
  if (blocks.every((block, index) => block === content.child(index))) return slice
  return new Slice(Fragment.from(blocks), openStart, openEnd)
}

/**
 * Blocks that a place cannot hold would tear it in two: a list in a quotation, two
 * paragraphs in a table cell. Their lines fit. Cells are pasted as cells.
 */
export const fitted = (piece: Slice, place: Place): Slice =>
  goesBelow(piece, place) ? piece : withWholeBlocks(fit(besideWords(piece, place), place))

function fit(piece: Slice, place: Place): Slice {
  const { $from } = place
  const { parent, depth } = $from
  const { schema } = parent.type
  if (parent.type.spec.code) return linesOfCode(piece, schema)
  if (isBeforeWords(place) && linesAbove($from, piece)) return piece
  const whole = withWholeItems(inListOf(place, piece), Math.max(listLevel($from), 1))
  const ended = parent.isTextblock
    ? withLastLine(parent, $from.node(-1), whole, isBeforeWords(place))
    : whole
  if (depth < 2) return topLines(ended, $from.doc)
  const slice = plainLines(ended, place) ?? ended
  const first = slice.content.firstChild
  if (!parent.isTextblock || !first?.isBlock) return slice
  const isInCell = Boolean($from.node(-1).type.spec.tableRole)
  if (first.type.spec.tableRole && (!isInCell || isOfCells(slice))) return slice

  const items = itemsOf(slice, place)
  if (items) return items

  const next = $from.indexAfter(-1)
  const holds = (type: NodeType) => $from.node(-1).canReplaceWith(next, next, type)
  if (slice.content.content.every(({ type }) => holds(type))) return slice

  const lines = linesIn(slice.content)
  if (lines.length === 0) return slice
  if (holds(parent.type)) {
    const blocks = lines.map((line) => lineOf(parent.type, line))
    return new Slice(Fragment.from(blocks), 1, 1)
  }
  const canJoin = schema.nodes.hardBreak || isInCell
  return canJoin ? new Slice(joinedLines(lines, schema), 0, 0) : slice
}

export const fittedPastes = Extension.create({
  name: 'fittedPastes',

  addProseMirrorPlugins() {
    let isDrop = false
    const drop = () => {
      isDrop = true
      queueMicrotask(() => (isDrop = false))
      return false
    }
    const transformPasted = (slice: Slice, { state, dragging }: EditorView) => {
      // The caret may stand in a list or in code, far from the pointer.
      if (isDrop && !dragging) return withoutOwnCells(slice)
      if (dragging && areWholeLines(slice)) return slice
      // A drop goes to the pointer, and is fitted there. What is selected is the piece that was dragged.
      const fit = dragging ? besideWords : fitted
      return fit(withoutOwnCells(slice), state.selection)
    }
    return [new Plugin({ props: { transformPasted, handleDOMEvents: { drop } } })]
  },
})
