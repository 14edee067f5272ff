import { Extension } from '@tiptap/core'
import { Fragment, type Node, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'

function withoutLastLine(content: Fragment, depth: number): Fragment {
  const last = content.lastChild!
  const rest = depth > 1 ? withoutLastLine(last.content, depth - 1) : Fragment.empty
  if (rest.size > 0) return content.replaceChild(content.childCount - 1, last.copy(rest))
  return content.cut(0, content.size - last.nodeSize)
}

/** A speech without its name or its words is none, and the core repairs only what a piece leaves open. */
function isSound(block: Node, edge: 'firstChild' | 'lastChild'): boolean {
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
    if (index > 0) return undefined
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

export const wholeLines = Extension.create({
  name: 'wholeLines',
  // Code and cells are more than lines.
  priority: 50,

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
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
