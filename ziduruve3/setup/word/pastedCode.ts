import { Extension } from '@tiptap/core'
import { Plugin, Selection } from '@tiptap/pm/state'

const PROSE = ['plaintext', 'markdown']

/** The language that a code editor names beside the text that it copies. */
function languageOf(clipboard: DataTransfer): string | undefined {
  try {
    const { mode } = JSON.parse(clipboard.getData('vscode-editor-data'))
    return typeof mode === 'string' && !PROSE.includes(mode) ? mode : undefined
  } catch {
    return undefined
  }
}

/** Lines of code become a block of code where one may stand. A single piece stays in its sentence. */
export const pastedCode = Extension.create({
  name: 'pastedCode',
  // Before its text is taken for lines.
  priority: 150,

  addProseMirrorPlugins: () => [
    new Plugin({
      /** Behind code that ends a line, the core would go on in the line below. */
      appendTransaction(transactions, { selection: { $to } }, { doc, selection: { $from }, tr }) {
        const isPaste = transactions.some((each) => each.getMeta('uiEvent') === 'paste')
        const wasAtEnd = $to.parentOffset === $to.parent.content.size
        if (!isPaste || !wasAtEnd || $from.parentOffset > 0 || $from.depth === 0) return null
        const above = Selection.findFrom(doc.resolve($from.before()), -1, true)
        return above?.$to.parent.type.spec.code ? tr.setSelection(above) : null
      },
      props: {
        handlePaste({ state, dispatch }, { clipboardData }) {
          const { $from } = state.selection
          const { codeBlock } = state.schema.nodes
          const language = clipboardData && languageOf(clipboardData)
          const text = clipboardData?.getData('text/plain').replace(/\r\n?/g, '\n').trimEnd()
          if (!language || !text?.includes('\n') || !codeBlock) return false
          if (!$from.parent.isTextblock || $from.parent.type.spec.code) return false
          const next = $from.indexAfter(-1)
          if (!$from.node(-1).canReplaceWith(next, next, codeBlock)) return false

          const block = codeBlock.create({ language }, state.schema.text(text))
          const tr = state.tr.replaceSelectionWith(block).scrollIntoView()
          dispatch(tr.setMeta('uiEvent', 'paste'))
          return true
        },
      },
    }),
  ],
})
