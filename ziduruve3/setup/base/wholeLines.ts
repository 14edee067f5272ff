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

/** A name or a scene heading begins a block of a script, and other lines go above that. */
function placeAbove($line: ResolvedPos, lines: Fragment): number | undefined {
  for (let depth = $line.depth; depth > 0; depth--) {
    const index = $line.index(depth - 1)
    if ($line.node(depth - 1).canReplace(index, index, lines)) return $line.before(depth)
    if (index > 0) return undefined
  }
  return undefined
}

/** Puts whole lines above the caret's. The core would join the first one to it: a heading would change places with a text. */
export function insertAbove(tr: Transaction, { content, openEnd }: Slice): boolean {
  const { $from } = tr.selection
  const { lastChild, childCount } = content
  const areWhole =
    openEnd === 1 && childCount > 1 && lastChild?.isTextblock && !lastChild.childCount
  if (!areWhole || !$from.parent.isTextblock || $from.parentOffset > 0) return false
  const lines = withoutLastLine(content, 1)
  const start = placeAbove($from, lines)
  if (start === undefined || !isSound(lines.firstChild!, 'firstChild')) return false
  tr.insert(start, lines)
  const { nodeBefore, nodeAfter } = tr.doc.resolve(start)
  if (nodeAfter?.type.isInGroup('list') && nodeBefore?.type === nodeAfter.type) tr.join(start)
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
