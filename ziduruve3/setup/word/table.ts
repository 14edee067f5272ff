/*
 * Builds table extensions whose cells each hold one paragraph of inline content. Header and body
 * cells come from the same factory, which swaps the content rule and parsing of the base cell,
 * while the table itself gets a plain tbody for output and its own wrapper view in the editor.
 */
import { type Node as NodeExtension, Node } from '@tiptap/core'
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import { chosen } from '../base/chosenDefaults'
import { ownWidth } from '../shared/ownWidth'
import { tableAlignment } from '../shared/tableAlignment'
import { TableWrapperView } from '../shared/TableWrapperView'

/** The one line of a cell. It is in no group, so that nothing else can hold it. */
const simpleInlineParagraph = Node.create({
  name: 'simpleInlineParagraph',
  content: 'inline*',
  // Priority 60 beats the default of 50, so a p in a cell becomes this node and not an ordinary
  // paragraph.
  parseHTML: () => [{ tag: 'p', context: 'tableCell/|tableHeader/', priority: 60 }],
  renderHTML: () => ['p', 0],

  // Without a break, the words of two typed lines would grow together.
  addKeyboardShortcuts() {
    return {
      Enter: ({ editor }) =>
        editor.state.selection.$from.parent.type === this.type && editor.commands.setHardBreak(),
    }
  },
})

function wordCell<Options>(base: NodeExtension<Options>, tag: 'td' | 'th') {
  return base.extend({
    content: 'simpleInlineParagraph',

    addAttributes() {
      return {
        ...ownWidth(this.parent?.()),
        align: {
          default: '',
          // "left" or "justify" yields '', for which no attribute is written back.
          parseHTML: (cell) => cell.getAttribute('align')?.match(/^(right|center)$/)?.[0] ?? '',
          renderHTML: ({ align }) => (align ? { align } : {}),
        },
      }
    },
    parseHTML: () => [{ tag }],
    renderHTML: ({ HTMLAttributes }) => [tag, HTMLAttributes, 0],
  })
}

const table = chosen(Table).extend({
  renderHTML: () => ['table', ['tbody', 0]],
  addNodeView:
    () =>
    ({ node }) =>
      new TableWrapperView(node),
})

export const tableExtensions = [
  simpleInlineParagraph,
  table,
  TableRow,
  wordCell(TableHeader, 'th'),
  wordCell(TableCell, 'td'),
  tableAlignment,
]
