import { Extension } from '@tiptap/core'
import type { Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isOneLine } from '../base/wholeLines'
import { moveCaret } from './lines'
import { clearElements } from './plainText'

/**
 * Over a whole title, a copied heading is its title, where the core would leave an empty heading on either side. Other
 * elements take the place of the heading.
 */
function pasteOverTitle({ state, dispatch }: EditorView, slice: Slice): boolean {
  const { $from, $to, empty } = state.selection
  const { firstChild: first, childCount } = slice.content
  const isWhole = !empty && $from.parentOffset === 0 && $to.pos === $from.end()
  const areWords = childCount === 1 && first!.isTextblock
  if (!isWhole || areWords || $from.parent.type.name !== 'sceneHeadingTitle') return false
  const { tr } = state
  if (childCount === 1 && isOneLine(first!)) {
    const title = first!.firstChild!.content
    moveCaret(tr.replaceWith($from.pos, $to.pos, title), $from.pos + title.size)
  } else {
    clearElements(tr)
    tr.replaceSelection(slice)
  }
  dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
  return true
}

/** The core leads on from a pasted speech into the next name, and what is typed then would change that. */
function stayInPasted(
  transactions: readonly Transaction[],
  { selection: { $to } }: EditorState,
  { doc, selection: { $from, empty }, tr }: EditorState,
): Transaction | null {
  const isPaste = transactions.some((given) => given.getMeta('uiEvent') === 'paste')
  const isBeforeWords = $to.parentOffset < $to.parent.content.size
  if (!isPaste || !empty || isBeforeWords || $from.depth === 0) return null
  const start = $from.before(1)
  const pasted = doc.resolve(start).nodeBefore
  if ($from.pos !== start + $from.depth || !pasted?.type.spec.isolating) return null
  return tr.setSelection(Selection.near(doc.resolve(start), -1))
}

export const pastedElements = Extension.create({
  name: 'pastedElements',
  // Before others look for a place beside what is selected.
  priority: 130,

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handlePaste: (view, _event, slice) => pasteOverTitle(view, slice),
      },
      appendTransaction: stayInPasted,
    }),
  ],
})
