import { Extension } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import { Plugin, type Selection } from '@tiptap/pm/state'

/**
 * Where a change is undone or redone once more, the library leads the caret to its end. After a change of style,
 * that is the next line, and the next words would land there. So a caret in what changes stays there.
 */
export const undoneInPlace = Extension.create({
  name: 'undoneInPlace',

  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, { doc, selection, tr }) {
        if (!transactions.some(isHistoryTransaction)) return null
        const start = before.doc.content.findDiffStart(doc.content)
        const end = before.doc.content.findDiffEnd(doc.content)?.b
        if (start === null || end === undefined) return null
        const kept = transactions.reduce<Selection>(
          (place, { doc, mapping }) => place.map(doc, mapping),
          before.selection,
        )
        const isKeptInside = kept.from >= start && kept.to <= end
        const isOutside = selection.to < start || selection.from > end
        return isKeptInside && isOutside ? tr.setSelection(kept) : null
      },
    }),
  ],
})
