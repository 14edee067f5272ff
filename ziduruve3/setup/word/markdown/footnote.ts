/*
 * Defines both parts of a footnote: a block with a single paragraph, and an inline atom that
 * refers to it. Only the `name` that each carries relates them here, and each has its own command
 * for insertion. Within the block, Enter and Backspace are handled so that the text stays in its
 * one paragraph and an empty footnote goes as a whole.
 */
import { type Editor, Node } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'
import { componentView } from '../../shared/componentView'
import { textAttribute, updateInnermost } from '../../shared/attributes'
import FootnoteView from '../views/FootnoteView.vue'
import ReferenceView from '../views/ReferenceView.vue'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    footnote: {
      insertFootnote(name: string): ReturnType
      updateFootnote(attributes: { name: string }): ReturnType
    }
    reference: { insertReference(name: string): ReturnType }
  }
}

/**
 * The caret stands in the paragraph, so the footnote is one level up. Even a footnote at the top
 * has its paragraph at depth 2, hence the check of the depth.
 */
function footnoteAtCaret({ state: { selection } }: Editor) {
  const { $from } = selection
  return $from.depth > 1 && $from.node(-1).type.name === 'footnote' ? $from.node(-1) : null
}

export const footnote = Node.create({
  name: 'footnote',
  group: 'block',
  content: 'paragraph',
  selectable: false,
  draggable: true,
  isolating: true,

  addAttributes: () => ({ name: textAttribute('name') }),
  parseHTML: () => [{ tag: 'div[data-type="footnote"]' }],
  renderHTML: ({ HTMLAttributes }) => ['div', { 'data-type': 'footnote', ...HTMLAttributes }, 0],
  addNodeView: () => componentView(FootnoteView),

  addCommands() {
    return {
      /** Below what holds the caret, which often stands in a sentence, right after the reference. */
      insertFootnote:
        (name) =>
        ({ tr }) => {
          const { $to } = tr.selection
          // The end of the outermost block, so that a caret deep in a list still gets its footnote
          // below the whole list. At depth 0 no block holds the position, and `after` would throw.
          const end = $to.depth > 0 ? $to.after(1) : $to.pos
          const isFree = $to.depth === 1 && $to.parent.content.size === 0
          // An empty line at the top level is replaced. Otherwise start and end are the same, and
          // the footnote is only inserted.
          const start = isFree ? $to.before(1) : end
          tr.replaceWith(start, end, this.type.createAndFill({ name })!)
          // One position further is inside the footnote, so the search for a place finds its
          // paragraph first.
          tr.setSelection(Selection.near(tr.doc.resolve(start + 1))).scrollIntoView()
          return true
        },
      updateFootnote: (attributes) => updateInnermost(this.name, attributes),
    }
  },

  addKeyboardShortcuts: () => ({
    // The block cannot hold a second paragraph, so the line is broken instead of split. Elsewhere,
    // false leaves the key to other handlers.
    Enter: ({ editor }) =>
      footnoteAtCaret(editor) !== null && editor.commands.insertContent({ type: 'hardBreak' }),
    Backspace({ editor }) {
      const { empty, $from } = editor.state.selection
      // A formula or a picture is no text, but still worth keeping.
      if (!empty || !footnoteAtCaret(editor) || $from.parent.childCount > 0) return false
      // Goes from before the footnote to after it, as deleting within would leave the block
      // behind.
      return editor.commands.deleteRange({ from: $from.before(-1), to: $from.after(-1) })
    },
  }),
})

export const reference = Node.create({
  name: 'reference',
  group: 'inline',
  inline: true,
  atom: true,

  addAttributes: () => ({ name: textAttribute('name') }),
  parseHTML: () => [{ tag: 'span[data-type="reference"]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', { 'data-type': 'reference', ...HTMLAttributes }],
  addNodeView: () => componentView(ReferenceView),

  addCommands: () => ({
    insertReference:
      (name) =>
      ({ commands }) =>
        commands.insertContent({ type: 'reference', attrs: { name } }),
  }),
})
