/*
 * Adds an empty line behind a paste at the end of a text block, if the caret would otherwise land
 * in the text after it. The end of the pasted range is worked out from the transaction, then
 * compared with the new selection.
 */
import { Extension } from '@tiptap/core'
import { Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'

function endOfChange({ mapping }: Transaction): number {
  let end = 0
  // Each end is carried through the later steps, so that it holds in the final document; the last
  // one wins.
  for (const [index, map] of mapping.maps.entries())
    map.forEach((_from, _to, _start, to) => (end = mapping.slice(index + 1).map(to)))
  return end
}

/** Behind a formula or box that was pasted at a line's end, the next words would begin the text that follows. */
export const lineBelowPastes = Extension.create({
  name: 'lineBelowPastes',

  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, { doc, selection: { $from }, tr }) {
        const paste = transactions.find((change) => change.getMeta('uiEvent') === 'paste')
        const { parent, parentOffset } = before.selection.$to
        if (!paste?.docChanged || !parent.isTextblock || parentOffset < parent.content.size)
          return null

        const $end = doc.resolve(endOfChange(paste))
        const isInNextLine = $from.parent === $end.nodeAfter && $from.parent.content.size === 0
        const line = $end.parent.contentMatchAt($end.index()).defaultType
        if ($from.pos <= $end.pos || isInNextLine || !line || $end.parent.isTextblock) return null
        tr.insert($end.pos, line.create())
        // One position further lies inside the new line.
        return tr.setSelection(TextSelection.create(tr.doc, $end.pos + 1)).scrollIntoView()
      },
    }),
  ],
})
