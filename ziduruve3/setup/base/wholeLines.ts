import { Extension } from '@tiptap/core'
import { Fragment, type Node, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin, type Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/** What holds lines of its own. */
export const HOLDERS = ['blockquote', 'listItem', 'taskItem']

/** A scene heading and its number. */
export const isOneLine = ({ type: { spec } }: Node): boolean =>
  Boolean(spec.isolating && spec.defining && !spec.code && !spec.tableRole)

/** The text blocks of a piece, whatever they stand in. */
export function linesIn(content: Fragment): Fragment[] {
  if (content.firstChild?.isInline) return [content]
  const lines: Fragment[] = []
  content.descendants((node, _position, parent) => {
    const isMissing = node.childCount === 0 && parent && isOneLine(parent)
    if (node.isTextblock && !isMissing) lines.push(node.content)
  })
  return lines
}

type Edge = 'firstChild' | 'lastChild'

/** How deep the words at an edge lie. Speeches and scene headings stay whole. */
function depthOfWords(content: Fragment, edge: Edge): number {
  let depth = 0
  for (let node = content[edge]; node?.isBlock && !node.type.spec.isolating; node = node[edge])
    depth++
  return depth
}

/** What is closed at both ends was copied with the end of its last line. */
export function areWholeLines({ content, openStart, openEnd }: Slice): boolean {
  const isLine = (edge: Edge) => {
    let node = content[edge]
    while (node && !node.isTextblock && !node.type.spec.tableRole) node = node[edge]
    return Boolean(node?.isTextblock && !node.type.spec.code)
  }
  return openStart + openEnd === 0 && isLine('firstChild') && isLine('lastChild')
}

/** Whole lines keep their end before the words of another line. Elsewhere only their words are meant. */
export function openedLines(slice: Slice, { $from, $to }: Pick<Selection, '$from' | '$to'>): Slice {
  if (!areWholeLines(slice)) return slice
  const { content } = slice
  const { parent, parentOffset } = $from
  const isBeforeWords =
    parent.isTextblock && parentOffset === 0 && $to.parentOffset < $to.parent.content.size
  const start = depthOfWords(content, 'firstChild')
  return isBeforeWords
    ? new Slice(content.addToEnd(parent.type.schema.node('paragraph')), start, 1)
    : new Slice(content, start, depthOfWords(content, 'lastChild'))
}

/** Dropped behind the words of another line, whole lines are meant for the place below that line. */
export function linesBelow(slice: Slice, { parent, parentOffset }: ResolvedPos): Slice {
  const isBehindWords = parentOffset > 0 && parentOffset === parent.content.size
  if (!areWholeLines(slice) || !isBehindWords || parent.type.spec.code) return slice
  const start = Fragment.from(parent.type.schema.node('paragraph'))
  return new Slice(start.append(slice.content), 1, depthOfWords(slice.content, 'lastChild'))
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
  const rest = own.type.create(own.attrs, isWhole ? null : line.content)
  return new Slice(lines.addToEnd(rest), openStart, 1)
}

/** Where they stand before the caret's line: an item among those of its list, or above the speech that a name begins. */
function placeAbove(
  $line: ResolvedPos,
  lines: Fragment,
): { at: number; lines: Fragment } | undefined {
  for (let depth = $line.depth; depth > 0; depth--) {
    const index = $line.index(depth - 1)
    const holder = $line.node(depth - 1)
    const isOfItems = holder.type.isInGroup('list') && lines.firstChild!.type === holder.type
    const fitting = isOfItems && lines.childCount === 1 ? lines.firstChild!.content : lines
    if (holder.canReplace(index, index, fitting)) return { at: $line.before(depth), lines: fitting }
    if (index === 0 && depth > 1) continue
    // What has no place of its own there, as a line of a speech among actions, is a line like others.
    const kind = holder.contentMatchAt(index).defaultType
    if (!kind?.isTextblock) return undefined
    const plain = linesIn(lines).map((words) => kind.create(null, words))
    return { at: $line.before(depth), lines: Fragment.from(plain) }
  }
  return undefined
}

/** Without the items around a sub-item that was copied without theirs. */
function withoutEmptyItems(lines: Fragment): Fragment {
  const list = lines.childCount === 1 ? lines.firstChild! : null
  const item = list?.childCount === 1 ? list.firstChild! : null
  const isEmpty = list?.type.isInGroup('list') && item?.firstChild?.type.isInGroup('list')
  return isEmpty ? withoutEmptyItems(item!.content) : lines
}

/**
 * Puts lines above the caret's, which takes only the words of the last one. The core would join the first one to it:
 * a heading would change places with a text, and a task that is done with one that is not.
 */
export function insertAbove(tr: Transaction, { content, openEnd }: Slice): boolean {
  const { $from } = tr.selection
  const { parent, parentOffset, pos } = $from
  let last = content.lastChild
  for (let open = openEnd; open > 1 && last; open--) last = last.lastChild
  if (openEnd === 0 || !last?.isTextblock || !parent.isTextblock || parentOffset > 0) return false
  const above = withoutEmptyItems(withoutLastLine(content, openEnd))
  const place = above.size > 0 ? placeAbove($from, above) : undefined
  if (!place || !isSound(place.lines.firstChild!, 'firstChild')) return false
  if (last.childCount > 0 && !(parent.childCount > 0 && parent.canReplace(0, 0, last.content)))
    return false
  tr.insert(pos, last.content).insert(place.at, place.lines)
  const { nodeBefore, nodeAfter } = tr.doc.resolve(place.at)
  if (nodeAfter?.type.isInGroup('list') && nodeBefore?.type === nodeAfter.type) tr.join(place.at)
  return true
}

/** What begins at a line's start and ends at another's end is whole lines. */
function closeLines(slice: Slice, { state: { selection } }: EditorView): Slice {
  const { $from, $to } = selection
  const { firstChild, lastChild } = slice.content
  const areLines =
    selection instanceof TextSelection &&
    !$from.sameParent($to) &&
    $from.parentOffset === 0 &&
    $to.parentOffset === $to.parent.content.size
  if (!areLines || !isSound(firstChild!, 'firstChild') || !isSound(lastChild!, 'lastChild'))
    return slice
  const closed = new Slice(slice.content, 0, 0)
  return areWholeLines(closed) ? closed : slice
}

export const wholeLines = Extension.create({
  name: 'wholeLines',
  // Code and cells are more than lines.
  priority: 50,

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformCopied: closeLines,
        handlePaste({ state, dispatch }, _event, slice) {
          if (!(state.selection instanceof TextSelection)) return false
          const tr = state.tr.deleteSelection()
          if (!insertAbove(tr, slice)) return false
          dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
          return true
        },
      },
    }),
  ],
})
