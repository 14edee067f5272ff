import { commands as core, Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { liftListItem } from '@tiptap/pm/schema-list'
import { EditorState, type Transaction } from '@tiptap/pm/state'
import { onTouchedLines } from '../base/touchedLines'
import { isItem } from '../base/wholeLines'
import { onEachLine, selectedLines } from './everyLine'

/** In a state of its own: the lift takes all steps of its transaction for its own ones. */
function liftItem(tr: Transaction): boolean {
  const { doc, selection } = tr
  const { listItem, taskItem } = doc.type.schema.nodes
  const state = EditorState.create({ doc, selection })
  return [listItem, taskItem].some((type) =>
    liftListItem(type!)(state, ({ steps }) => steps.forEach((step) => tr.step(step))),
  )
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
      if (new Set(levels).size < 2 || Math.max(...levels) < 2) return core.liftListItem(type)(props)
      if (dispatch) {
        onEachLine(tr, () => {
          const { $from } = tr.selection
          if (levelOf($from) > 1 && $from.index(-1) === 0) liftItem(tr)
        })
      }
      return true
    }),
  }),
})
