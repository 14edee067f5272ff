import { commands as core, type Editor, Extension } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { liftListItem, sinkListItem } from '@tiptap/pm/schema-list'
import { EditorState, type Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { onTouchedLines } from '../base/touchedLines'
import { isItem } from '../base/wholeLines'
import { selectedItemType } from '../shared/listItems'
import { onEachLine, selectedLines } from './everyLine'

/** In a state of its own: the lift takes all steps of its transaction for its own ones. */
function moveItems(tr: Transaction, move: typeof liftListItem, selection = tr.selection): boolean {
  const type = selectedItemType(selection)
  const state = EditorState.create({ doc: tr.doc, selection })
  return Boolean(type && move(type)(state, ({ steps }) => steps.forEach((step) => tr.step(step))))
}

/** An item of another kind than the one that holds it becomes one of that, where the core would leave a line in it. */
function liftItem(tr: Transaction): boolean {
  const isFirstLine = tr.selection.$from.index(-1) === 0
  if (!moveItems(tr, liftListItem)) return false
  const { $from } = tr.selection
  const holder = $from.node(-1)
  if (isFirstLine && isItem(holder) && $from.index(-1) > 0)
    tr.split($from.before(), 1, [{ type: holder.type }])
  return true
}

const itemsAround = ($line: ResolvedPos): Node[] =>
  Array.from({ length: $line.depth }, (_, depth) => $line.node(depth)).filter(isItem)

const levelOf = ($line: ResolvedPos): number => itemsAround($line).length

/** The nested item that begins at the caret, and the one that holds it. */
function nestedItem({ $from, empty }: Selection): [item: Node, holder: Node] | undefined {
  const [item, holder] = itemsAround($from).toReversed()
  const isStart = empty && $from.parentOffset === 0 && $from.index(-1) === 0
  return isStart && item && holder && $from.node(-1) === item ? [item, holder] : undefined
}

/** The core would go on, and take a bullet that has become a task out of the tasks, too. */
function outdentOnce({ editor }: { editor: Editor }): boolean {
  const [item, holder] = nestedItem(editor.state.selection) ?? []
  if (!item || item.type === holder?.type) return false
  return editor.commands.undoInputRule() || editor.commands.liftListItem(item.type)
}

/** Where more items follow, the core would leave a line without a bullet in the item that holds them. */
function outdentEmpty({ editor }: { editor: Editor }): boolean {
  const [item] = nestedItem(editor.state.selection) ?? []
  const isEmpty = item?.childCount === 1 && item.firstChild?.content.size === 0
  return isEmpty && editor.commands.liftListItem(item.type)
}

/** A line that gets another style leaves its list. The core would leave one there that has more of its item below it. */
export const leavingLists = Extension.create({
  name: 'leavingLists',

  addKeyboardShortcuts: () => ({
    Enter: outdentEmpty,
    Backspace: outdentOnce,
    'Mod-Backspace': outdentOnce,
  }),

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
      const lines = selectedLines(tr)
      const levels = lines.map(levelOf)
      const kinds = new Set(lines.flatMap(itemsAround).map((item) => item.type))
      if ((new Set(levels).size < 2 && kinds.size < 2) || Math.max(...levels) < 2) {
        return core.liftListItem(selectedItemType(tr.selection) ?? type)(props)
      }
      if (dispatch) {
        onEachLine(tr, () => {
          const { $from } = tr.selection
          if (lines.length < 2 || (levelOf($from) > 1 && $from.index(-1) === 0)) liftItem(tr)
        })
      }
      return true
    }),

    // Nor does an item go deeper that holds the first of the selected ones, or that the selection only reaches.
    sinkListItem: onTouchedLines((type) => (props) => {
      const { tr, dispatch } = props
      const lines = selectedLines(tr)
      if (!dispatch || lines.length < 2)
        return core.sinkListItem(selectedItemType(tr.selection) ?? type)(props)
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
