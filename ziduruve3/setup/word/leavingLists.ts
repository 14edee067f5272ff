import { commands as core, Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { liftListItem, sinkListItem } from '@tiptap/pm/schema-list'
import { EditorState, TextSelection, type Transaction } from '@tiptap/pm/state'
import { onTouchedLines } from '../base/touchedLines'
import { isItem } from '../base/wholeLines'
import { onEachLine, selectedLines } from './everyLine'

/** In a state of its own: the lift takes all steps of its transaction for its own ones. */
function moveItems(tr: Transaction, move: typeof liftListItem, selection = tr.selection): boolean {
  const { listItem, taskItem } = tr.doc.type.schema.nodes
  const state = EditorState.create({ doc: tr.doc, selection })
  return [listItem, taskItem].some((type) =>
    move(type!)(state, ({ steps }) => steps.forEach((step) => tr.step(step))),
  )
}

const liftItem = (tr: Transaction) => moveItems(tr, liftListItem)

/** What an item held, and the items below it, go on as one list once it has left that. */
function joinBelow(tr: Transaction): void {
  const line = tr.selection.$to.after()
  const inner = tr.doc.nodeAt(line)
  const next = inner && tr.doc.nodeAt(line + inner.nodeSize)
  if (inner?.type.isInGroup('list') && inner.type === next?.type) tr.join(line + inner.nodeSize)
}

const levelOf = ($line: ResolvedPos): number =>
  Array.from({ length: $line.depth }, (_, depth) => $line.node(depth)).filter(isItem).length

/** A line that gets another style leaves its list. The core would leave one there that has more of its item below it. */
export const leavingLists = Extension.create({
  name: 'leavingLists',

  addCommands: () => ({
    clearNodes: () => (props) => {
      if (props.dispatch) {
        onEachLine(props.tr, () => {
          while (liftItem(props.tr));
        })
      }
      return core.clearNodes()(props)
    },

    // The core would take the items out of their list that hold the selected ones. Where some are nested, only these
    // have a level to go to.
    liftListItem: onTouchedLines((type) => (props) => {
      const { tr, dispatch } = props
      const levels = selectedLines(tr).map(levelOf)
      if (new Set(levels).size < 2 || Math.max(...levels) < 2) {
        const isLifted = core.liftListItem(type)(props)
        if (isLifted && dispatch) joinBelow(tr)
        return isLifted
      }
      if (dispatch) {
        onEachLine(tr, () => {
          const { $from } = tr.selection
          if (levelOf($from) > 1 && $from.index(-1) === 0) liftItem(tr)
        })
      }
      return true
    }),

    // Nor does an item go deeper that holds the first of the selected ones, or that the selection only reaches.
    sinkListItem: onTouchedLines((type) => (props) => {
      const { tr, dispatch } = props
      const lines = selectedLines(tr)
      if (!dispatch || lines.length < 2) return core.sinkListItem(type)(props)
      const runs: ResolvedPos[][] = []
      for (const $line of lines) {
        const run = runs.at(-1)
        if (run && levelOf($line) >= levelOf(run[0]!)) run.push($line)
        else runs.push([$line])
      }
      const { length } = tr.steps
      for (const run of runs.reverse())
        moveItems(tr, sinkListItem, TextSelection.create(tr.doc, run[0]!.pos, run.at(-1)!.pos))
      return tr.steps.length > length
    }),
  }),
})
