import { Extension } from '@tiptap/core'
import { Fragment, type Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isOneLine } from '../base/wholeLines'
import { moveCaret } from './lines'
import { areElements } from './plainText'

/** Over a whole title, a copied heading is its title. The core would leave an empty heading on either side. */
function pasteOverTitle({ state, dispatch }: EditorView, { content }: Slice): boolean {
  const { $from, $to, empty } = state.selection
  const title =
    content.childCount === 1 && isOneLine(content.firstChild!) && content.firstChild!.firstChild
  const isWhole = !empty && $from.parentOffset === 0 && $to.pos === $from.end()
  if (!title || !isWhole || $from.parent.type !== title.type) return false
  const tr = state.tr.replaceWith($from.pos, $to.pos, title.content)
  moveCaret(tr, $from.pos + title.content.size)
  dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
  return true
}

/** Over whole speeches or scenes, others take their place. The core would leave an empty one beside them. */
function pasteOverElements({ state, dispatch }: EditorView, slice: Slice): boolean {
  const { doc, selection, tr } = state
  const areWords = slice.content.childCount === 1 && slice.content.firstChild!.isTextblock
  if (areWords || !areElements(selection)) return false
  // A heading that was copied by its title lacks the number.
  const blocks = slice.content.content.map((block) =>
    isOneLine(block) ? block.type.createAndFill(block.attrs, block.content)! : block,
  )
  const content = Fragment.from(blocks)
  const areWhole = blocks.every(({ type, content }) => type.validContent(content))
  if (!areWhole || !doc.type.validContent(content)) return false
  const start = selection.$from.before(1)
  tr.replaceWith(start, selection.$to.after(1), content)
  tr.setSelection(Selection.near(tr.doc.resolve(start + content.size), -1))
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
        handlePaste: (view, _event, slice) =>
          pasteOverTitle(view, slice) || pasteOverElements(view, slice),
      },
      appendTransaction: stayInPasted,
    }),
  ],
})
