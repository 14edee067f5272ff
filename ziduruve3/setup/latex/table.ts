import { Table, TableCell, TableRow } from '@tiptap/extension-table'
import type { Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { isInTable } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { VueNodeViewRenderer } from '@tiptap/vue-3'
import { asLines } from '../word/table'
import { cellContent } from './cellContent'
import { tableCommands } from './tableCommands'
import { textAttributes } from './typedNode'
import LatexTableView from './views/LatexTableView.vue'

const table = Table.extend({
  addAttributes: () =>
    textAttributes({
      name: 'tabular',
      columns: null,
      rows: null,
      colNum: null,
      rowNum: null,
      'data-column-attribute': null,
      dirty: 'false',
    }),
  renderHTML: ({ HTMLAttributes }) => ['table', HTMLAttributes, ['tbody', 0]],
  addNodeView: () => VueNodeViewRenderer(LatexTableView),

  addKeyboardShortcuts() {
    return {
      ...this.parent?.(),
      Tab: ({ editor }) =>
        editor.commands.goToNextCell() ||
        (isInTable(editor.state) && editor.chain().addLatexRowAfter().goToNextCell().run()),
    }
  },
})

const tableCell = TableCell.extend({
  content: 'paragraph',
  parseHTML: () => [{ tag: 'td, th', contentElement: cellContent }],

  addProseMirrorPlugins() {
    const transformPasted = (slice: Slice, { state, dragging }: EditorView) =>
      !dragging && isInTable(state) ? asLines(slice, state.schema) : slice
    return [new Plugin({ props: { transformPasted } })]
  },
})

/** `data-cells` is the number of cells in the source of a row that is not to be saved padded. */
const tableRow = TableRow.extend({
  content: 'tableCell*',
  addAttributes: () => textAttributes({ 'data-cells': null }),
})

export const tableExtensions = [table, tableCell, tableRow, tableCommands]
