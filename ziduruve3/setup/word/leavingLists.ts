import { commands as core, Extension } from '@tiptap/core'
import { liftListItem } from '@tiptap/pm/schema-list'
import { EditorState, type Transaction } from '@tiptap/pm/state'
import { onEachLine } from './everyLine'

/** In a state of its own: the lift takes all steps of its transaction for its own ones. */
function liftItem(tr: Transaction): boolean {
  const { doc, selection } = tr
  const { listItem, taskItem } = doc.type.schema.nodes
  const state = EditorState.create({ doc, selection })
  return [listItem, taskItem].some((type) =>
    liftListItem(type!)(state, ({ steps }) => steps.forEach((step) => tr.step(step))),
  )
}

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
  }),
})
