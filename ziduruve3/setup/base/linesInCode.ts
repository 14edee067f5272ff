import { type Command, type Editor, Extension } from '@tiptap/core'
import { Fragment, type Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import { isBeforeLine } from './wholeLines'

const beginLine: Command = ({ state, tr }) => {
  if (!state.selection.$from.parent.type.spec.code) return false
  tr.insertText('\n').scrollIntoView()
  return true
}

/** Backspace before code that has text. The core would take it into the list above, or make quoted words of it. */
function isKept({ editor }: { editor: Editor }): boolean {
  const { $from, empty } = editor.state.selection
  const { type, content } = $from.parent
  const isBeforeCode = empty && $from.parentOffset === 0 && type.spec.code && content.size > 0
  const isBelowOthers = $from.depth === 1 && $from.index(0) > 0
  return Boolean(isBeforeCode) && isBelowOthers && !editor.can().undoInputRule()
}

/** What is more than words, as a photo, goes below the code. The core would tear the code in two around it. */
function pastedBelow(
  { selection, schema, tr }: EditorState,
  { content }: Slice,
): Transaction | null {
  const { $from } = selection
  const isWords = content.content.every(({ isText }) => isText)
  if (!$from.parent.type.spec.code || isWords) return null
  const isInline = content.firstChild!.isInline
  const lines = isInline ? Fragment.from(schema.node('paragraph', null, content)) : content
  const end = $from.after()
  tr.insert(end, lines)
  return tr.setSelection(Selection.near(tr.doc.resolve(end + lines.size), -1))
}

/** Code takes the text of what is copied, which does not tell whole lines from words. */
function pastedAbove({ selection, tr }: EditorState, html: string, slice: Slice) {
  const areLines = /data-pm-slice="\d+ 0 /.test(html) && selection.$from.parent.type.spec.code
  return areLines && isBeforeLine(selection) ? tr.replaceSelection(slice).insertText('\n') : null
}

/**
 * Shift+Enter begins a line of code, as Enter does: the library would take the next words out of the
 * code. Enter replaces what is selected, also where that ends below the code, which cannot be split.
 */
export const linesInCode = Extension.create({
  name: 'linesInCode',
  // Before the keys of a line break.
  priority: 200,

  addKeyboardShortcuts: () => ({
    Backspace: isKept,
    'Mod-Backspace': isKept,
    'Shift-Enter': ({ editor }) => editor.commands.command(beginLine),
    Enter: ({ editor }) => !editor.state.selection.empty && editor.commands.command(beginLine),
  }),

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handlePaste(view, { clipboardData }, slice) {
          const { state, dispatch } = view
          const html = clipboardData?.getData('text/html') ?? ''
          // Nor does it hold the photos among copied words.
          const hasPhoto = html.includes('data-pm-slice') && html.includes('<img')
          if (hasPhoto && state.selection.$from.parent.type.spec.code) return view.pasteHTML(html)
          const tr = pastedBelow(state, slice) ?? pastedAbove(state, html, slice)
          if (tr) dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
          return Boolean(tr)
        },
      },
    }),
  ],
})
