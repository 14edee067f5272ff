import type { Attribute } from '@tiptap/core'
import { Table, TableCell, TableRow } from '@tiptap/extension-table'
import { isInTable } from '@tiptap/pm/tables'
import { parseColumnSpec } from '../../formats/latex/tabular'
import { chosen } from '../base/chosenDefaults'
import { textAttribute } from '../shared/attributes'
import { drawnBy } from '../shared/componentView'
import { ownWidth } from '../shared/ownWidth'
import { cellContent } from './cellContent'
import { copiedCells } from './copiedCells'
import { tableCommands } from './tableCommands'
import { textAttributes } from './typedNode'
import LatexTableView from './views/LatexTableView.vue'

/** A table from elsewhere brings no specification, and TeX refuses a row that is longer than that. */
function columnSpec(table: HTMLElement): string {
  const given = table.getAttribute('data-column-attribute')
  if (given !== null) return given
  const widths = Array.from((table as HTMLTableElement).rows, ({ cells }) =>
    Array.from(cells).reduce((width, { colSpan }) => width + colSpan, 0),
  )
  const width = widths.reduce((widest, next) => Math.max(widest, next), 1)
  return Array<string>(width).fill('c').join('|')
}

const table = chosen(Table).extend({
  addAttributes: () => ({
    ...textAttributes({
      name: 'tabular',
      columns: null,
      rows: null,
      colNum: null,
      rowNum: null,
      dirty: 'false',
      joined: 'false',
    }),
    'data-column-attribute': { default: null, parseHTML: columnSpec },
  }),
  renderHTML: ({ HTMLAttributes }) => ['table', HTMLAttributes, ['tbody', 0]],
  addNodeView: () => drawnBy(LatexTableView),

  addKeyboardShortcuts() {
    return {
      ...this.parent?.(),
      Tab: ({ editor }) =>
        editor.commands.goToNextCell() ||
        (isInTable(editor.state) && editor.chain().addLatexRowAfter().goToNextCell().run()),
      // A cell is one paragraph. Without a break, the words of two typed lines would grow together.
      Enter: ({ editor }) =>
        editor.state.selection.$from.node(-1)?.type.name === 'tableCell' &&
        editor.commands.setHardBreak(),
    }
  },
})

/** The column type of a cell that spans columns. */
const multicolumn: Attribute = {
  ...textAttribute('data-multicolumn', null),
  renderHTML({ 'data-multicolumn': spec }) {
    const align = spec && parseColumnSpec(spec)[0]?.textAlign
    return { 'data-multicolumn': spec, style: align && `text-align: ${align}` }
  },
}

const tableCell = TableCell.extend({
  content: 'paragraph',
  addAttributes() {
    return { ...ownWidth(this.parent?.()), 'data-multicolumn': multicolumn }
  },
  parseHTML: () => [{ tag: 'td, th', contentElement: cellContent }],
})

/**
 * `data-color` is the command that colours the row, and `data-cells`
 * the number of cells in the source of a row that is not to be saved padded.
 */
const tableRow = TableRow.extend({
  content: 'tableCell*',
  addAttributes: () => textAttributes({ 'data-color': null, 'data-cells': null }),
})

export const tableExtensions = [table, tableCell, tableRow, tableCommands, copiedCells]
