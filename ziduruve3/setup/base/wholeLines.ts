import { Extension } from '@tiptap/core'
import {
  type Attrs,
  Fragment,
  type Node,
  type NodeType,
  type ResolvedPos,
  Slice,
} from '@tiptap/pm/model'
import { Plugin, type Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/** What holds lines of its own. */
export const HOLDERS = ['blockquote', 'listItem', 'taskItem']

/** A scene heading and its number. */
export const isOneLine = ({ type: { spec } }: Node): boolean =>
  Boolean(spec.isolating && spec.defining && !spec.code && !spec.tableRole)

function linesOfListing({ attrs, type: { schema } }: Node): Fragment[] {
  const lines: string[] = attrs.content.split('\n')
  return lines.map((line) => (line ? Fragment.from(schema.text(line)) : Fragment.empty))
}

/** The text blocks of a piece, whatever they stand in. A displayed formula is one, where only words can be. */
export function linesIn(content: Fragment): Fragment[] {
  if (content.firstChild?.isInline) return [content]
  const lines: Fragment[] = []
  content.descendants((node, _position, parent) => {
    const isMissing = node.childCount === 0 && parent && isOneLine(parent)
    if (node.isTextblock && !isMissing) lines.push(node.content)
    if (node.type.name === 'blockTex') {
      lines.push(Fragment.from(node.type.schema.node('inlineTex', { tex: node.attrs.tex })))
    }
    if (node.isLeaf && node.attrs.content) lines.push(...linesOfListing(node))
  })
  return lines
}

/** Names and headings of a script take no bold words, and the core refuses a line that has them. */
export function lineOf(type: NodeType, words: Fragment, attrs: Attrs | null = null): Node {
  return type.create(attrs, withAllowedMarks(type, words))
}

const withAllowedMarks = (type: NodeType, words: Fragment): Fragment =>
  Fragment.from(words.content.map((word) => word.mark(type.allowedMarks(word.marks))))

type Edge = 'firstChild' | 'lastChild'

/** How deep the words at an edge lie. Speeches and scene headings stay whole. */
function depthOfWords(content: Fragment, edge: Edge): number {
  let depth = 0
  const holdsWords = ({ isBlock, isLeaf, type }: Node) => isBlock && !isLeaf && !type.spec.isolating
  for (let node = content[edge]; node && holdsWords(node); node = node[edge]) depth++
  return depth
}

/** Neither words nor pictures stand in it. */
export const isBare = ({ isLeaf, children }: Node): boolean => !isLeaf && children.every(isBare)

/** Not a piece that goes on below its table: its words would take the place of those in other cells. */
export function isOfCells({ content: { firstChild, content } }: Slice): boolean {
  const isTable = Boolean(firstChild?.type.spec.tableRole)
  return isTable && content.every((block) => block.type.spec.tableRole || isBare(block))
}

/** What is closed at its end was copied with the end of its last line. A piece of code from a page is closed at both. */
export function areWholeLines(slice: Slice): boolean {
  const { content, openStart, openEnd } = slice
  const first = content.firstChild
  const isPiece =
    content.childCount === 1 && (first!.isLeaf || (first!.type.spec.code && openStart === 0))
  return openEnd === 0 && Boolean(first?.isBlock) && !isPiece && !isOfCells(slice)
}

/** Where a line begins, also one of code or after a break. */
function beginsLine({ parent, parentOffset, nodeBefore }: ResolvedPos): boolean {
  if (!parent.isTextblock) return false
  const isBroken = parent.type.spec.code
    ? nodeBefore?.text?.endsWith('\n')
    : nodeBefore?.type.name === 'hardBreak'
  return parentOffset === 0 || Boolean(isBroken)
}

export const isBeforeLine = ({ $from, $to }: Pick<Selection, '$from' | '$to'>): boolean =>
  beginsLine($from) && Boolean($to.nodeAfter) && !$to.nodeAfter!.text?.startsWith('\n')

/** Whole lines keep their end before the words of another line. Elsewhere only their words are meant. */
export function openedLines(slice: Slice, place: Pick<Selection, '$from' | '$to'>): Slice {
  if (!areWholeLines(slice) || !place.$from.parent.isTextblock) return slice
  const { content } = slice
  const start = slice.openStart || depthOfWords(content, 'firstChild')
  return isBeforeLine(place)
    ? new Slice(content.addToEnd(place.$from.doc.type.schema.node('paragraph')), start, 1)
    : new Slice(content, start, depthOfWords(content, 'lastChild'))
}

/** Dropped behind the words of another line, whole lines are meant for the place below that line. */
export function linesBelow(slice: Slice, $place: ResolvedPos): Slice {
  const { parent, parentOffset } = $place
  const isBehindWords =
    parent.isTextblock && parentOffset > 0 && parentOffset === parent.content.size
  if (!areWholeLines(slice) || !isBehindWords || parent.type.spec.code) return slice
  const start = Fragment.from(parent.type.schema.node('paragraph'))
  const lines = withoutHalfItems(slice.content)
  const item = $place.node(-1)
  if (isItem(item) && item.childCount === 1) {
    const list = $place.node(-2)
    const items = amongLines(lines, list, 0)
    // The core would nest a list under the item.
    if (items.content.every(isItem)) {
      const below = Fragment.from(
        list.copy(Fragment.from(item.type.create(null, start)).append(items)),
      )
      return new Slice(below, 3, depthOfWords(below, 'lastChild'))
    }
  }
  return new Slice(start.append(lines), 1, depthOfWords(lines, 'lastChild'))
}

function withoutLastLine(content: Fragment, depth: number): Fragment {
  const last = content.lastChild!
  const rest = depth > 1 ? withoutLastLine(last.content, depth - 1) : Fragment.empty
  if (rest.size > 0) return content.replaceChild(content.childCount - 1, last.copy(rest))
  return content.cut(0, content.size - last.nodeSize)
}

/** A speech without its name or its words is none, and the core repairs only what a piece leaves open. */
function isSound(block: Node, edge: Edge): boolean {
  const inner = block[edge]
  return block.type.validContent(block.content) && (!inner || isSound(inner, edge))
}

/**
 * What follows the pasted lines in theirs stays what it is, and does not become the item, heading or code that
 * they end with. Shift+Down selects up to the start of the next line, which is then the last of them.
 */
export function withLastLine(
  own: Node,
  holder: Node | null,
  slice: Slice,
  isBeforeWords = false,
): Slice {
  const { content, openStart, openEnd } = slice
  let list: Node | null = null
  let line = content.lastChild
  for (let open = openEnd; open > 1 && line; open--) [list, line] = [line, line.lastChild]
  if (openEnd === 0 || !line?.isTextblock || (line.content.size > 0 && !isBeforeWords)) return slice

  const isPlain = !list && line.hasMarkup(own.type, own.attrs)
  const isAmongItsOwn = content.childCount === 1 && list?.type === holder?.type
  const above = withoutLastLine(content, openEnd)
  // Code, tables and speeches stay whole, and words that follow go on below.
  const isWhole =
    (line.content.size > 0 && (line.type.spec.code || list?.type.spec.tableRole)) ||
    (above.lastChild && !isSound(above.lastChild, 'lastChild'))
  const lines = isWhole ? content : above
  if (isPlain || isAmongItsOwn || lines.size === 0) return slice
  const rest = lineOf(own.type, isWhole ? Fragment.empty : line.content, own.attrs)
  // A caption takes no breaks.
  if (!rest.type.validContent(rest.content)) return slice
  return new Slice(lines.addToEnd(rest), openStart, 1)
}

const isList = ({ type }: Node) => type.isInGroup('list')
export const isItem = ({ type }: Node) => ['listItem', 'taskItem'].includes(type.name)

/** Where items are selected from a sub-item on, that one is an item, too: half an item is none. */
function withoutHalfItems(lines: Fragment): Fragment {
  const list = lines.firstChild
  if (!list || !isList(list) || isSound(list, 'firstChild')) return lines
  const own = withoutHalfItems(list.firstChild!.content)
  const items = list.content.cut(list.firstChild!.nodeSize)
  const isOfOneKind = own.lastChild?.type === list.type
  const joined = isOfOneKind
    ? own.replaceChild(own.childCount - 1, own.lastChild.copy(own.lastChild.content.append(items)))
    : own.append(items.size > 0 ? Fragment.from(list.copy(items)) : items)
  return joined.append(lines.cut(list.nodeSize))
}

/** A list of points, numbers or tasks that goes on with the items of another one. */
export const withItemsOf =
  (list: Node) =>
  (line: Node): Node => {
    if (!isList(line)) return line
    const item = list.firstChild!.type
    const items = line.children.map(({ type, attrs, content }) =>
      item.create(type === item ? attrs : null, content.content.map(withItemsOf(list))),
    )
    const isOfKind = line.firstChild!.type === item
    return isOfKind ? line.copy(Fragment.from(items)) : list.type.create(null, items)
  }

/** Neither code nor tables nor dividers, which are more than the words of lines. */
const isProse = ({ type, isTextblock, childCount, children }: Node): boolean =>
  isTextblock
    ? !type.spec.code
    : childCount > 0 && !type.spec.tableRole && children.every((inner) => isProse(inner))

/** In a list, each line is an item; in a quotation or a speech, it is one of theirs. What is no line stays. */
function amongLines(lines: Fragment, holder: Node, index: number): Fragment {
  const item = isList(holder) ? holder.firstChild!.type : null
  const line = (item?.contentMatch ?? holder.contentMatchAt(index)).defaultType!
  const isKept = (block: Node) =>
    holder.canReplaceWith(index, index, block.type) &&
    (isList(block) || block.type === line || !HOLDERS.includes(holder.type.name))
  const fit = (block: Node): readonly Node[] => {
    if (item && isList(block)) return withItemsOf(holder)(block).children
    if (!isProse(block) || isKept(block)) return [block]
    const plain = linesIn(Fragment.from(block)).map((words) => lineOf(line, words))
    return item ? plain.map((words) => item.create(null, words)) : plain
  }
  return Fragment.from(lines.content.flatMap(fit))
}

/** A cell or a footnote, whose further lines are parted by breaks. */
function holdsOneLine({ type: { contentMatch } }: Node): boolean {
  return contentMatch.edgeCount === 1 && contentMatch.edge(0).next.edgeCount === 0
}

/** The depth at which they stand above the caret's line. An item is the line that its first words begin. */
function placeAbove($line: ResolvedPos, lines: Fragment): [depth: number, lines: Fragment] | null {
  for (let depth = $line.depth; depth > 0; depth--) {
    const [holder, index] = [$line.node(depth - 1), $line.index(depth - 1)]
    if (holdsOneLine(holder)) return null
    if (isItem(holder) && index === 0) continue
    const fitting = amongLines(lines, holder, index)
    if (holder.canReplace(index, index, fitting)) return [depth, fitting]
    // The lower half of a speech would have no name.
    const below = Fragment.from(holder.children.slice(index))
    if (index > 0 && !holder.type.validContent(below)) return null
  }
  return null
}

/** Parts what holds lines above the caret's, down from a depth. The numbers of a list go on. */
function partAbove(tr: Transaction, depth: number): number {
  const { $from } = tr.selection
  let inner = $from.depth
  while (inner > depth && $from.index(inner - 1) === 0) inner--
  const [place, levels] = [$from.before(inner), inner - depth]
  const kinds = Array.from({ length: levels }, (_, level) => {
    const { type, attrs } = $from.node(depth + level)
    const start = attrs.start + $from.index(depth + level)
    return { type, attrs: 'start' in attrs ? { ...attrs, start } : attrs }
  })
  if (levels > 0) tr.split(place, levels, kinds)
  return place + levels
}

interface Above {
  lines: Fragment
  /** Those of a last, half line join the one below. */
  words: Fragment
}

/** What of a piece goes above the line that begins at the caret. In code, cells and footnotes, lines are text. */
export function linesAbove($from: ResolvedPos, { content, openEnd }: Slice): Above | null {
  const { parent } = $from
  let last = content.lastChild
  for (let open = openEnd; open > 1 && last; open--) last = last.lastChild
  if (!beginsLine($from) || parent.type.spec.code || openEnd === 0 || !last?.isTextblock)
    return null
  // Code stays whole.
  const isWhole = last.childCount > 0 && last.type.spec.code
  const words = isWhole ? Fragment.empty : withAllowedMarks(parent.type, last.content)
  const lines = withoutHalfItems(isWhole ? content : withoutLastLine(content, openEnd))
  const { firstChild, lastChild } = lines
  const areSound =
    firstChild && isSound(firstChild, 'firstChild') && isSound(lastChild!, 'lastChild')
  const canJoin = words.size === 0 || (parent.childCount > 0 && parent.canReplace(0, 0, words))
  return areSound && canJoin && placeAbove($from, lines) ? { lines, words } : null
}

/**
 * What is selected from a line's start to a line's end is whole lines. They go above the line before which they are
 * pasted, and that one keeps all it has: its level, its number, its box and whether it is done.
 */
export function insertAbove(tr: Transaction, slice: Slice): boolean {
  const { $from } = tr.selection
  const above = linesAbove($from, slice)
  if (!above) return false
  const { pos, parentOffset } = $from
  if (parentOffset > 0) tr.delete(pos - 1, pos).split(pos - 1)
  tr.insert(tr.selection.from, above.words)
  const [depth, lines] = placeAbove(tr.selection.$from, above.lines)!
  insertBetween(tr, partAbove(tr, depth), lines)
  return true
}

/** Items join the list beside them. */
export function insertBetween(tr: Transaction, at: number, lines: Fragment): void {
  tr.insert(at, lines)
  for (const seam of [at + lines.size, at]) {
    const { nodeBefore, nodeAfter } = tr.doc.resolve(seam)
    if (nodeAfter && isList(nodeAfter) && nodeBefore?.type === nodeAfter.type) tr.join(seam)
  }
}

/** What begins at a line's start and ends at another's end is whole lines. */
function closeLines(slice: Slice, { state: { selection } }: EditorView): Slice {
  const { $from, $to } = selection
  const areLines =
    selection instanceof TextSelection &&
    !$from.sameParent($to) &&
    $from.parentOffset === 0 &&
    $to.parentOffset > 0 &&
    $to.parentOffset === $to.parent.content.size
  const lines = withoutHalfItems(slice.content)
  if (
    !areLines ||
    !isSound(lines.firstChild!, 'firstChild') ||
    !isSound(lines.lastChild!, 'lastChild')
  )
    return slice
  // Behind another item, half an item keeps its level among those that follow.
  const isHalf = lines !== slice.content && isSound(slice.content.lastChild!, 'lastChild')
  return isHalf ? new Slice(slice.content, slice.openStart, 0) : new Slice(lines, 0, 0)
}

export const wholeLines = Extension.create({
  name: 'wholeLines',
  // Before cells, which take in a table that ends the lines.
  priority: 110,

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformCopied: closeLines,
        handlePaste({ state, dispatch }, _event, slice) {
          if (!(state.selection instanceof TextSelection)) return false
          const tr = state.tr.deleteSelection()
          // A list goes with the last of its items, and the caret's line is then another one.
          const isGone = tr.mapping.mapResult(state.selection.to).deletedAfter
          if (isGone || !insertAbove(tr, slice)) return false
          dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
          return true
        },
      },
    }),
  ],
})
