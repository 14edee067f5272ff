import { Extension } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import { Plugin, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { ClickedLine } from '../base/clickedLine'
import { readSelection } from '../base/textWithoutKeys'
import { moveCaret } from './lines'
import { linesBeside, withNumber } from './selectedElements'

/** Shift+Down goes from a scene heading's title to its number, which stands beside it. */
const reachesNumber = ({ $from, $to }: Selection) =>
  $to.parent.type.name === 'sceneHeadingNumber' &&
  $to.parentOffset === 0 &&
  $from.depth === 2 &&
  $from.after() === $to.before()

/** From one element into the first line of another, where one of the two holds lines of its own. */
function reachesIntoNext(selection: Selection): boolean {
  if (reachesNumber(selection)) return true
  const { $from, $to } = selection
  const [depth, end] = [$from.depth, $to.depth]
  const areLines = depth > 0 && end > 0 && depth <= 2 && end <= 2
  if (!(selection instanceof TextSelection) || !areLines) return false
  const isApart = [$from.node(1), $to.node(1)].some(({ type }) => type.spec.isolating)
  return isApart && $from.index(0) !== $to.index(0) && (end === 1 || $to.index(1) === 0)
}

/** A scene's number goes with the whole of its title. */
function deleteHeading(tr: Transaction, { $from, $to }: Selection): Transaction {
  const start = $to.before(1)
  tr.delete(start, $to.after(1))
  const { $to: $end } = Selection.near(tr.doc.resolve(start), -1)
  tr.setSelection(TextSelection.create(tr.doc, $from.pos, Math.max($from.pos, $end.pos)))
  return tr.selection.empty ? tr : tr.deleteSelection()
}

/** Leaves what remains of either element where it is. */
function deleteApart(tr: Transaction, selection: Selection, keepsLine = false): Transaction {
  const { $from, $to } = selection
  const isHeading = $to.parent.type.name === 'sceneHeadingTitle'
  if (isHeading && $to.pos === $to.end()) return deleteHeading(tr, selection)
  if (reachesNumber(selection)) {
    return tr.delete($from.pos, $from.end()).setSelection(TextSelection.create(tr.doc, $from.pos))
  }
  const element = $from.node(1)
  const isInElement = $from.depth === 2
  const line = isInElement ? $from.index(1) : 0
  const isWhole = !keepsLine && $from.parentOffset === 0
  const steps = tr.steps.length
  tr.delete($to.start(), $to.pos)
  if (isWhole && line === 0) {
    tr.delete($from.before(1), $to.before(1))
  } else {
    tr.delete($from.after(1), $to.before(1))
    const goes = isWhole && isInElement && element.canReplace(line, element.childCount)
    const end = $from.end(1) - (isInElement && !goes ? 1 : 0)
    tr.delete(goes ? $from.before() : $from.pos, end)
    if (!goes) return tr.setSelection(TextSelection.create(tr.doc, $from.pos))
  }
  moveCaret(tr, tr.mapping.slice(steps).map($to.pos))
  return tr
}

/** Where only the start of the next element is reached, whole lines are meant, and nothing of that element. */
function linesBeforeNext({ $from, $to }: Selection): Selection | null {
  const { $to: $end } = Selection.near($from.doc.resolve($to.before(1)), -1)
  if ($to.parentOffset > 0 || !$end.parent.isTextblock || $end.pos <= $from.pos) return null
  const isLine = $from.parentOffset === 0 && $from.sameParent($end)
  return isLine ? new ClickedLine($from, $end) : new TextSelection($from, $end)
}

export function deleteSelected(tr: Transaction): Transaction {
  return reachesIntoNext(tr.selection) ? deleteApart(tr, tr.selection) : tr.deleteSelection()
}

/** For what is written over the selection. */
function makeRoom({ state, dispatch }: EditorView): boolean {
  if (!reachesIntoNext(state.selection)) return false
  dispatch(deleteApart(state.tr, state.selection, true))
  return true
}

/** Accent keys, input methods and emoji panels press no key of their own. */
function makeRoomWithoutKey(view: EditorView): false {
  readSelection(view)
  makeRoom(view)
  return false
}

/**
 * Deletes up to a name, a scene heading or what follows a speech without joining that to the line above. The core
 * would make a spoken line of it, and leave the rest of its element without a name.
 */
export const apart = Extension.create({
  name: 'apart',
  // Before others look at what a deletion has left.
  priority: 300,

  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction([change, ...others], { selection, tr: earlier }, { doc, tr }) {
        if (!change?.docChanged || others.length > 0 || !reachesIntoNext(selection)) return null
        if (isHistoryTransaction(change) || !earlier.deleteSelection().doc.eq(doc)) return null
        for (const [index, step] of [...change.steps.entries()].reverse())
          tr.step(step.invert(change.docs[index]!))
        return deleteApart(tr, selection)
      },
      props: {
        // The next element already stands on a line of its own.
        handleKeyDown: (view, { key, ctrlKey, metaKey }) =>
          key === 'Enter' && !ctrlKey && !metaKey && makeRoom(view),
        handleKeyPress: (view) => void makeRoom(view),
        handleDOMEvents: {
          compositionstart: makeRoomWithoutKey,
          beforeinput: (view, { inputType }) =>
            inputType === 'insertText' && makeRoomWithoutKey(view),
          dragstart({ state, dispatch }) {
            const { selection } = state
            const lines =
              withNumber(selection) ?? (reachesIntoNext(selection) && linesBeforeNext(selection))
            if (lines) dispatch(state.tr.setSelection(lines))
            return false
          },
          paste(view) {
            const { selection, tr } = view.state
            if (!view.editable || linesBeside(selection) || !reachesIntoNext(selection)) return
            const lines = linesBeforeNext(selection)
            if (lines && linesBeside(lines)) view.dispatch(tr.setSelection(lines))
            else makeRoom(view)
          },
        },
      },
    }),
  ],
})
