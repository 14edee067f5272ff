import type { EditHistory, UndoneEdit } from '@shared/frames/word'
import { closeHistory, history, redo, undo } from '@tiptap/pm/history'
import { type Command, type EditorState, Selection, type Transaction } from '@tiptap/pm/state'
import { Step } from '@tiptap/pm/transform'

/** Of what is kept. Someone may have replaced a long text again and again. */
const MOST_CHARACTERS = 2_000_000

/** The other plugins would slow each step down and add edits of their own. */
const withHistoryAlone = (state: EditorState) => state.reconfigure({ plugins: [history()] })

/** What each press of Undo, or of Redo, would do from now on. */
function pressAll(command: Command, from: EditorState): UndoneEdit[] {
  const edits: UndoneEdit[] = []
  let state = withHistoryAlone(from)
  let room = MOST_CHARACTERS
  function take(tr: Transaction): void {
    const steps = tr.steps.map((step) => step.toJSON())
    edits.push({ steps, selection: tr.selection.toJSON() })
    room -= JSON.stringify(steps).length
    state = state.apply(tr)
  }
  try {
    while (room > 0 && command(state, take));
  } catch (error) {
    // What cannot be taken back costs no more than what came before it.
    console.error('Earlier edits cannot be undone:', error)
  }
  return edits
}

export function readHistory(state: EditorState): EditHistory {
  return {
    size: state.doc.content.size,
    undone: pressAll(undo, state),
    redone: pressAll(redo, state),
  }
}

/** The state with that history. The edits are taken back and made again, since no history can be set. */
export function withHistory(given: EditorState, { undone, redone }: EditHistory): EditorState {
  let state = withHistoryAlone(given)
  const take = (tr: Transaction) => void (state = state.apply(tr))
  const select = ({ selection }: UndoneEdit) =>
    take(state.tr.setSelection(Selection.fromJSON(state.doc, selection)))
  function apply(tr: Transaction, steps: Step[]): Transaction {
    for (const step of steps) tr.step(step)
    take(tr)
    return tr
  }
  const read = ({ steps }: UndoneEdit) => steps.map((step) => Step.fromJSON(state.schema, step))

  const made = undone.map((edit) => {
    const { steps, docs } = apply(state.tr.setMeta('addToHistory', false), read(edit))
    return { edit, steps: steps.map((step, index) => step.invert(docs[index]!)).reverse() }
  })
  for (const { edit, steps } of made.reverse()) {
    select(edit)
    apply(closeHistory(state.tr), steps)
  }
  for (const edit of redone) {
    apply(closeHistory(state.tr), read(edit))
    select(edit)
  }
  redone.forEach(() => undo(state, take))
  // The next words are not undone with the last edit.
  take(closeHistory(state.tr))
  return state.reconfigure({ plugins: given.plugins })
}
