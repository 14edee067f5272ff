import type { NodeType } from '@tiptap/pm/model'
import { liftListItem, sinkListItem } from '@tiptap/pm/schema-list'
import type { EditorState, Selection } from '@tiptap/pm/state'

const MOVES = { lift: liftListItem, sink: sinkListItem }

/** Tasks can lie in an item, and items in a task: the innermost ones around the selection are meant. */
export function selectedItemType({ $from, $to }: Selection): NodeType | undefined {
  const items = $from.blockRange($to, ({ type }) => type.isInGroup('list'))
  return items?.parent.firstChild?.type
}

/** The type of the selected items, if they can be outdented or indented. */
export function movableItemType(state: EditorState, move: keyof typeof MOVES): string | undefined {
  const type = selectedItemType(state.selection)
  return type && MOVES[move](type)(state) ? type.name : undefined
}
