import { Extension } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { ResolvedPos } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { canJoin, Mapping } from '@tiptap/pm/transform'

/** Where a list that holds this place borders on another of its kind. */
function seams($place: ResolvedPos): number[] {
  const depths = Array.from({ length: $place.depth }, (_, depth) => depth + 1)
  const lists = depths.filter((depth) => $place.node(depth).type.isInGroup('list'))
  return lists
    .flatMap((depth) => [$place.after(depth), $place.before(depth)])
    .filter((seam) => {
      const { nodeBefore, nodeAfter } = $place.doc.resolve(seam)
      return nodeBefore?.type === nodeAfter?.type
    })
}

/**
 * Backspace in an empty item makes a line of it, which cuts the list in two. Once that line is deleted, too, the
 * list is one again, and goes on counting.
 */
export const joinedLists = Extension.create({
  name: 'joinedLists',

  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, { doc, selection, tr }) {
        const isDeletion = doc.content.size < before.doc.content.size
        if (!isDeletion || transactions.some(isHistoryTransaction)) return null
        const back = new Mapping(transactions.flatMap(({ mapping }) => mapping.maps)).invert()
        const seam = seams(selection.$from).find((place) => {
          const { nodeBefore, nodeAfter } = before.doc.resolve(back.map(place))
          return nodeBefore?.type !== nodeAfter?.type && canJoin(doc, place)
        })
        return seam === undefined ? null : tr.join(seam)
      },
    }),
  ],
})
