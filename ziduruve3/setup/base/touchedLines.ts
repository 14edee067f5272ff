import { type Command, commands as core, Extension } from '@tiptap/core'
import { AllSelection, Selection, TextSelection } from '@tiptap/pm/state'
import { sourceIn } from './wholeSource'

/** Ends the selection in the line before, where it only reaches the start of its last one. */
const leaveUntouchedLine: Command = ({ tr, dispatch }) => {
  if (sourceIn(tr.doc)) return false
  const isText = tr.selection instanceof TextSelection || tr.selection instanceof AllSelection
  if (!dispatch || !isText) return true
  const { $from, $to } = TextSelection.between(tr.selection.$from, tr.selection.$to)
  if ($to.parentOffset > 0 || $from.sameParent($to)) return true
  const end = Selection.findFrom(tr.doc.resolve($to.before()), -1, true)
  if (end && end.to >= $from.pos) tr.setSelection(TextSelection.create(tr.doc, $from.pos, end.to))
  return true
}

export const onTouchedLines =
  <Values extends unknown[]>(command: (...values: Values) => Command) =>
  (...values: Values): Command =>
  ({ chain }) =>
    chain()
      .command(leaveUntouchedLine)
      .command(command(...values))
      .run()

/**
 * Shift+Down ends at the start of the next line, and Ctrl+A in the empty one below a list. A style
 * is not meant for those lines: each change of it would leave one more empty item or heading.
 */
export const touchedLines = Extension.create({
  name: 'touchedLines',
  addCommands: () => ({
    setNode: onTouchedLines(core.setNode),
    toggleNode: onTouchedLines(core.toggleNode),
    toggleWrap: onTouchedLines(core.toggleWrap),
    toggleList: onTouchedLines(core.toggleList),
  }),
})
