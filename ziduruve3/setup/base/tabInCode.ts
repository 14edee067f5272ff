import { type Command, Extension } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'

const INDENTATION = '    '

/** Where the lines of code that the selection touches begin; none outside of code. */
function lineStarts({ selection: { $from, $to, from, to } }: EditorState): number[] {
  if (!$from.parent.type.spec.code || !$from.sameParent($to)) return []
  const start = $from.start()
  const breaks = [...$from.parent.textContent.matchAll(/\n/g)].map(({ index }) => start + index + 1)
  return [start, ...breaks].filter(
    (line, index) => line <= to && (breaks[index] ?? Infinity) > from,
  )
}

const indentCode: Command = ({ state, tr }) => {
  const lines = lineStarts(state)
  if (state.selection.empty && lines.length > 0) tr.insertText(INDENTATION)
  else for (const line of lines.toReversed()) tr.insertText(INDENTATION, line)
  return lines.length > 0
}

const outdentCode: Command = ({ state, tr }) => {
  const lines = lineStarts(state)
  for (const line of lines.toReversed()) {
    const text = tr.doc.textBetween(line, tr.doc.resolve(line).end())
    const [blanks = ''] = /^(\t| {0,4})/.exec(text) ?? []
    tr.delete(line, line + blanks.length)
  }
  return lines.length > 0
}

/** In code, Tab indents. It would lead to the block's button, and the next words would press it. */
export const tabInCode = Extension.create({
  name: 'tabInCode',
  // Before the keys of a list item that holds the code.
  priority: 200,

  addKeyboardShortcuts: () => ({
    Tab: ({ editor }) => editor.commands.command(indentCode),
    'Shift-Tab': ({ editor }) => editor.commands.command(outdentCode),
  }),
})
