import { Node, type Command } from '@tiptap/core'
import { deleteSelected } from './apart'
import { inputMethodKeys } from './inputMethod'
import {
  caretIn,
  createLine,
  insertBlock,
  isEmptyLine,
  leaveBlock,
  lineRule,
  moveCaret,
  removeBlock,
} from './lines'
import { noteSource } from './note'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    boneyard: {
      insertBoneyard(text: string): ReturnType
      /** Moves the selected text into a boneyard. */
      toggleBoneyard(): ReturnType
    }
  }
}

const removeEmptyBoneyard: Command = ({ state, tr }) =>
  isEmptyLine(caretIn(state, 'boneyard')?.parent ?? null) && removeBlock(tr)

/** Whoever ends a boneyard as Fountain does goes on below it, and not in what is left out. */
const enterAfterEnd: Command = ({ state, tr }) => {
  const $caret = caretIn(state, 'boneyard')
  if (!$caret || $caret.pos < $caret.end()) return false
  const mark = /\s*\*\/$/.exec($caret.parent.textContent)
  return mark !== null && leaveBlock(tr.delete($caret.pos - mark[0].length, $caret.pos))
}

/** Text that is kept in the document but left out of the screenplay. */
export const boneyard = Node.create({
  name: 'boneyard',
  group: 'block',
  content: 'text*',
  marks: '',
  code: true,
  isolating: true,

  parseHTML: () => [{ tag: 'pre[data-type="boneyard"]', preserveWhitespace: 'full' }],
  renderHTML: () => ['pre', { 'data-type': 'boneyard' }, ['code', 0]],

  addCommands: () => ({
    insertBoneyard:
      (text) =>
      ({ tr, dispatch, commands }) => {
        if (!text) return false
        const block = createLine(tr, 'boneyard', text)
        if (dispatch) moveCaret(tr, insertBlock(tr, block) + block.nodeSize - 1)
        return commands.focus()
      },
    toggleBoneyard:
      () =>
      ({ editor, tr, dispatch, commands }) => {
        const { content } = tr.selection.content()
        const text = content.textBetween(0, content.size, '\n', noteSource).trim()
        if (!text || editor.isActive('boneyard')) return false
        if (dispatch) deleteSelected(tr)
        return commands.insertBoneyard(text)
      },
  }),

  addInputRules: () => [
    lineRule(
      /^(?:\/\/\s|\/\*)$/,
      ({ depth }) => depth === 1,
      ({ tr, from, to }) => {
        const { content } = tr.delete(from, to).doc.resolve(from).parent
        const text = content.textBetween(0, content.size, '', noteSource)
        tr.replaceWith(from - 1, from + content.size + 1, createLine(tr, 'boneyard', text))
        moveCaret(tr, from)
      },
    ),
  ],

  addKeyboardShortcuts: () => ({
    'Mod-/': ({ editor }) => editor.commands.toggleBoneyard(),
    Backspace: ({ editor }) => editor.commands.command(removeEmptyBoneyard),
    Enter: ({ editor }) => editor.commands.command(enterAfterEnd),
  }),

  addProseMirrorPlugins() {
    return [inputMethodKeys(this.editor, { backspace: removeEmptyBoneyard })]
  },
})
