import { type Command, type Editor, Extension } from '@tiptap/core'
import { type EditorState, Plugin } from '@tiptap/pm/state'
import { isForCheckBox } from './checkBoxKeys'

const INDENTATION = '    '

function isInCode({ state }: Editor): boolean {
  const { $from, $to } = state.selection
  return Boolean($from.parent.type.spec.code) && $from.sameParent($to)
}

/** Where the lines of code, or the paragraphs, that the selection touches begin. */
function lineStarts({ doc, selection }: EditorState): number[] {
  const { $from, $to, from, to, empty } = selection
  // Shift+Down ends at the start of a line that is not meant.
  const last = empty ? to : to - 1
  if ($from.parent.type.spec.code && $from.sameParent($to)) {
    const start = $from.start()
    const breaks = [...$from.parent.textContent.matchAll(/\n/g)].map(
      ({ index }) => start + index + 1,
    )
    return [start, ...breaks].filter(
      (line, index) => line <= last && (breaks[index] ?? Infinity) > from,
    )
  }
  const starts: number[] = []
  doc.nodesBetween(from, to, ({ type }, position) => {
    if (type.name === 'paragraph' && position < last) starts.push(position + 1)
  })
  return starts
}

const indent: Command = ({ state, tr }) => {
  const lines = lineStarts(state)
  if (state.selection.empty && lines.length > 0) tr.insertText(INDENTATION)
  else for (const line of lines.toReversed()) tr.insertText(INDENTATION, line)
  return true
}

const outdent: Command = ({ state, tr }) => {
  for (const line of lineStarts(state).toReversed()) {
    // Not the text of the whole line, which leaves out a picture or formula in front of the words.
    const text = tr.doc.resolve(line).nodeAfter?.text ?? ''
    const [blanks = ''] = /^(\t| {0,4})/.exec(text) ?? []
    tr.delete(line, line + blanks.length)
  }
  return true
}

const tabInCode = Extension.create({
  name: 'tabInCode',
  // Before the keys of a list item that holds the code.
  priority: 200,

  addKeyboardShortcuts: () => ({
    Tab: ({ editor }) => isInCode(editor) && editor.commands.command(indent),
    'Shift-Tab': ({ editor }) => isInCode(editor) && editor.commands.command(outdent),
  }),
})

const isInList = (editor: Editor) => editor.isActive('listItem') || editor.isActive('taskItem')

/** An item that can go no deeper stays as it is. */
const tabInText = Extension.create({
  name: 'tabInText',
  // After the keys of lists, tables and whatever else has its own.
  priority: 50,

  addKeyboardShortcuts: () => ({
    Tab: ({ editor }) => isInList(editor) || editor.commands.command(indent),
    'Shift-Tab': ({ editor }) => isInList(editor) || editor.commands.command(outdent),
  }),
})

const tabAfterShortcut = Extension.create({
  name: 'tabAfterShortcut',

  addProseMirrorPlugins() {
    let leaving = false
    return [
      new Plugin({
        props: {
          attributes: { 'aria-description': 'F6 and then Tab leads out of the text' },
          handleDOMEvents: {
            keydown(view, event) {
              const leavesNow = leaving && event.key === 'Tab'
              // Shift is held for the way back.
              if (event.key !== 'Shift') leaving = event.key === 'F6'
              // The browser would go to a part of its own.
              if (leaving) event.preventDefault()
              return leavesNow || isForCheckBox(view, event)
            },
            blur: () => void (leaving = false),
          },
        },
      }),
    ]
  },
})

/**
 * Tab never leads from the text to a button, which the next words would press. It indents, and only
 * after F6 leads on, in every kind of text.
 */
export const tabKeys = [tabInCode, tabInText, tabAfterShortcut]
