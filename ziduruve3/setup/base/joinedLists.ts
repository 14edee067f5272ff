import { Extension } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { canJoin, Mapping } from '@tiptap/pm/transform'

/** Whether a list ends here and another of its kind begins. */
function isSeam(doc: Node, place: number): boolean {
  const { nodeBefore, nodeAfter } = doc.resolve(place)
  return Boolean(nodeBefore?.type.isInGroup('list') && nodeBefore.type === nodeAfter?.type)
}

/** The ends of the lists around this place, and of the one right below its line. */
function listEnds($place: ResolvedPos): number[] {
  const depths = Array.from({ length: $place.depth }, (_, depth) => depth + 1)
  const lists = depths.filter((depth) => $place.node(depth).type.isInGroup('list'))
  const line = $place.depth ? $place.after() : $place.pos
  const below = $place.doc.nodeAt(line)?.nodeSize ?? 0
  return [...lists.flatMap((depth) => [$place.after(depth), $place.before(depth)]), line + below]
}

/**
 * A line that leaves its list cuts it in two, also where it has items below it. Once it is deleted, or these border on
 * the rest, the list is one again, and goes on counting.
 */
export const joinedLists = Extension.create({
  name: 'joinedLists',

  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, { doc, selection, tr }) {
        const isGrowth = doc.content.size > before.doc.content.size
        const isEdit = transactions.some(({ docChanged }) => docChanged)
        const isLoad = transactions.some((each) => each.getMeta('addToHistory') === false)
        if (!isEdit || isGrowth || isLoad || transactions.some(isHistoryTransaction)) return null
        const back = new Mapping(transactions.flatMap(({ mapping }) => mapping.maps)).invert()
        const seam = [selection.$from, selection.$to]
          .flatMap(listEnds)
          .find(
            (place) =>
              isSeam(doc, place) && !isSeam(before.doc, back.map(place)) && canJoin(doc, place),
          )
        return seam === undefined ? null : tr.join(seam)
      },
    }),
  ],
})
