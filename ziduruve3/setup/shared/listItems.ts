import { liftListItem, sinkListItem } from '@tiptap/pm/schema-list'
import type { EditorState } from '@tiptap/pm/state'

const MOVES = { lift: liftListItem, sink: sinkListItem }

/** The first of the item types as which the item at the caret can be outdented or indented. */
export function movableItemType(
  state: EditorState,
  move: keyof typeof MOVES,
  itemTypes = ['listItem', 'taskItem'],
): string | undefined {
  return itemTypes.find((name) => {
    const type = state.schema.nodes[name]
    return type && MOVES[move](type)(state)
  })
}
