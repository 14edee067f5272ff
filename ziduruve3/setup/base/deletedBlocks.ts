import { Extension } from '@tiptap/core'
import { Plugin, TextSelection } from '@tiptap/pm/state'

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
        // Shift+Down selects up to the start of the next line, where the caret then belongs.
        const endLines = areBlocks && $to.parentOffset === $to.parent.content.size
        if (!change?.docChanged || others.length > 0 || !endLines || !caret.empty) return null
        const isGone = $from.depth > 1 && change.mapping.mapResult($from.before(-1)).deleted
        if ((caret.from === from && !isGone) || !before.tr.deleteSelection().doc.eq(doc))
          return null

        for (const [index, step] of [...change.steps.entries()].reverse())
          tr.step(step.invert(change.docs[index]!))
        tr.insertText('x', from, to).delete(from, from + 1)
        return tr.setSelection(TextSelection.create(tr.doc, from)).setStoredMarks(storedMarks)
      },
    }),
  ],
})
