import { Extension } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { ResolvedPos } from '@tiptap/pm/model'
import {
  type EditorState,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state'

/**
 * Shift+Down selects up to the start of the next line, or to a letter of code, which stay what they are. The core would
 * join them to the line above.
 */
export function withoutLines({ tr, selection: { $from, $to } }: EditorState): Transaction | null {
  const shared = $from.sharedDepth($to.pos)
  const edgeOf = ($line: ResolvedPos) => {
    let { depth } = $line
    while (depth > shared + 1 && $line.index(depth - 1) === 0) depth--
    return depth
  }
  const isInCode = $to.parent.type.spec.code && $to.pos < $to.end()
  const areLines = $from.parentOffset === 0 && ($to.parentOffset === 0 || isInCode)
  if (!areLines || $from.sameParent($to) || edgeOf($to) > shared + 1) return null
  const end = $to.before(shared + 1)
  tr.delete($to.start(), $to.pos).delete($from.before(edgeOf($from)), end)
  return tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(end))))
}

/**
 * Several blocks leave behind what remains when they are typed over. The core would take a list away with the last
 * of its items, and what is written or pasted next would begin the block below.
 */
export const deletedBlocks = Extension.create({
  name: 'deletedBlocks',
  // Two lists do not become one around a list that is still there.
  priority: 200,

  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction([change, ...others], before, { doc, selection: caret, storedMarks, tr }) {
        const { selection } = before
        const { $from, $to, from, to } = selection
        const areBlocks = selection instanceof TextSelection && !$from.sameParent($to)
        if (!change?.docChanged || others.length > 0 || !areBlocks || !caret.empty) return null
        // To take back what is selected is no deletion, and the earlier steps would no longer fit.
        if (isHistoryTransaction(change)) return null
        const isGone = $from.depth > 1 && change.mapping.mapResult($from.before(-1)).deleted
        const endLines = $to.parentOffset === $to.parent.content.size
        const areLeft = endLines && (caret.from !== from || isGone)
        const lines = withoutLines(before)
        const areJoined = lines !== null && !lines.doc.eq(doc)
        if ((!areLeft && !areJoined) || !before.tr.deleteSelection().doc.eq(doc)) return null

        for (const [index, step] of [...change.steps.entries()].reverse())
          tr.step(step.invert(change.docs[index]!))
        if (areJoined) {
          for (const step of lines.steps) tr.step(step)
          return tr.setSelection(TextSelection.create(tr.doc, lines.selection.from))
        }
        tr.insertText('x', from, to).delete(from, from + 1)
        return tr.setSelection(TextSelection.create(tr.doc, from)).setStoredMarks(storedMarks)
      },
    }),
  ],
})
