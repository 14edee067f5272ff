import { Extension } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import { NodeRange, type ResolvedPos } from '@tiptap/pm/model'
import {
  type EditorState,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state'
import { isItem } from './wholeLines'

/** Takes sub-items, from the one of this line on, out of the item at that depth to its level. */
export function raiseItems(tr: Transaction, $line: ResolvedPos, depth: number): boolean {
  const [list, item] = [$line.node(depth - 1), $line.node(depth)]
  const inner = $line.node(depth + 1)
  if (!inner.type.isInGroup('list') || inner !== item.lastChild) return false
  // A list of another kind stays one.
  const [from, to] = inner.type === list.type ? [depth + 1, depth - 1] : [depth, depth - 2]
  tr.lift(new NodeRange($line, tr.doc.resolve($line.end(from) - 1), from), to)
  return true
}

/**
 * Sub-items whose own item is deleted belong to the item above it, or take its level where there is none. The core
 * would leave an empty item above them.
 */
function withSubItems({ tr }: EditorState): Transaction {
  for (let depth = 1; depth < tr.selection.$to.depth; depth++) {
    const { $from, $to } = tr.selection
    const isRestSelected = $to.end(depth) - $to.pos === $to.depth - depth
    if (!isItem($to.node(depth)) || $to.index(depth) === 0 || isRestSelected) continue
    const list = $to.node(depth - 1)
    const selected: number[] = []
    let index = $to.index(depth - 1)
    for (let place = $to.before(depth); index >= 0 && place >= $from.pos - 2; index--) {
      selected.push(place)
      place -= list.maybeChild(index - 1)?.nodeSize ?? 0
    }
    if (index >= 0) for (const place of selected) tr.join(place)
    // The items of the raised list are now at this depth.
    else if (raiseItems(tr, $to, depth)) depth--
  }
  return tr
}

/**
 * Shift+Down selects up to the start of the next line, or to a letter of code, which stay what they are. The core would
 * join them to the line above.
 */
export function withoutLines({
  tr,
  selection: { $from, $to },
}: Pick<EditorState, 'tr' | 'selection'>): Transaction | null {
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
  const { length } = tr.steps
  tr.delete($to.start(), $to.pos).delete($from.before(edgeOf($from)), end)
  return tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.slice(length).map(end))))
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
        const kept = withSubItems(before)
        const lines =
          withoutLines({ tr: kept, selection: kept.selection }) ??
          (kept.docChanged ? kept.deleteSelection() : null)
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
