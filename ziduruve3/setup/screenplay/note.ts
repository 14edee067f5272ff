/*
 * Holds a remark as one inline piece whose words live in the `note` attribute and not in the text
 * around it. The command and the typed form [[...]] both create it, `NoteView` displays it in the
 * editor, and `writeNote` gives its plain text.
 */
import { InputRule, Node } from '@tiptap/core'
import { writeNote } from '../../formats/screenplay/notes'
import { textAttribute } from '../shared/attributes'
import { componentView } from '../shared/componentView'
import NoteView from './NoteView.vue'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    note: { insertNote(text: string): ReturnType }
  }
}

export const note = Node.create({
  name: 'note',
  group: 'inline',
  inline: true,
  atom: true,

  addAttributes: () => ({ note: textAttribute('note') }),
  parseHTML: () => [{ tag: 'span[data-type="note"]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', { 'data-type': 'note', ...HTMLAttributes }],
  renderText: ({ node }) => writeNote(node.attrs.note),
  addNodeView: () => componentView(NoteView),

  addCommands: () => ({
    /** Behind the selected words, which it is about. */
    insertNote:
      (text) =>
      ({ commands, tr }) =>
        commands.insertContentAt(tr.selection.to, { type: 'note', attrs: { note: text } }),
  }),

  addInputRules() {
    return [
      new InputRule({
        find: /\[\[(.+)\]\]$/,
        handler: ({ state: { tr }, range, match: [, text] }) => {
          const line = tr.doc.resolve(range.from).parent
          // A scene's number, for one, takes nothing but text. On null the rule does nothing and
          // the brackets stay as typed.
          if (!line.type.contentMatch.matchType(this.type)) return null
          tr.replaceWith(range.from, range.to, this.type.create({ note: text }))
        },
      }),
    ]
  },
})
