import { type Command, type Editor, Node } from '@tiptap/core'
import { Fragment } from '@tiptap/pm/model'
import { deleteSelected } from './apart'
import { writeScript } from './fountainText'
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
import { clearEmptied } from './selectedElements'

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

/**
 * What is left out stands there as Fountain, from which `releaseBoneyard` brings it back. Marks within it go: for other
 * programs, the first end mark would end all of it.
 */
function sourceOf({ schema, storage }: Editor, content: Fragment): string {
  const script = writeScript(schema, content, storage.titlePageStorage.source)
  return script.replace(/^(?:\/\*|\*\/)$\n?/gm, '').trim()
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
        const text = sourceOf(editor, tr.selection.content().content)
        if (!text || editor.isActive('boneyard')) return false
        if (dispatch) clearEmptied({ tr: deleteSelected(tr) })
        return commands.insertBoneyard(text)
      },
  }),

  addInputRules() {
    return [
      lineRule(
        /^(?:\/\/\s|\/\*)$/,
        ({ depth }) => depth === 1,
        ({ tr, from, to }) => {
          const line = tr.delete(from, to).doc.resolve(from).parent
          const text = sourceOf(this.editor, Fragment.from(line))
          tr.replaceWith(from - 1, from - 1 + line.nodeSize, createLine(tr, 'boneyard', text))
          moveCaret(tr, from)
        },
      ),
    ]
  },

  addKeyboardShortcuts: () => ({
    'Mod-/': ({ editor }) => editor.commands.toggleBoneyard(),
    Backspace: ({ editor }) => editor.commands.command(removeEmptyBoneyard),
    Enter: ({ editor }) => editor.commands.command(enterAfterEnd),
  }),

  addProseMirrorPlugins() {
    return [inputMethodKeys(this.editor, { backspace: removeEmptyBoneyard })]
  },
})
