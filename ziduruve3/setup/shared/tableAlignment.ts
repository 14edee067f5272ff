import { Extension } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'
import { cellAround } from '@tiptap/pm/tables'

export type ColumnAlignment = '' | 'center' | 'right'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    tableAlignment: {
      changeTableColumnAlignment(align: ColumnAlignment): ReturnType
      /** The row above or below the caret's takes the alignments of the caret's row. */
      normalizeRowCellsAlignment(offset: -1 | 1): ReturnType
    }
  }
}

/** The cells of the caret's table, row by row, and the caret's place among them. */
function tableAtCaret({ selection }: EditorState) {
  const $cell = cellAround(selection.$from)
  if (!$cell) return null

  const rows: { position: number; align: ColumnAlignment }[][] = []
  $cell.node(-1).forEach((row, rowOffset) => {
    const cells: (typeof rows)[number] = []
    const rowStart = $cell.start(-1) + rowOffset + 1
    row.forEach(({ attrs }, offset) =>
      cells.push({ position: rowStart + offset, align: attrs.align }),
    )
    rows.push(cells)
  })
  return { rows, row: $cell.index(-1), column: $cell.index() }
}

/** For tables whose cells have an `align` attribute. */
export const tableAlignment = Extension.create({
  name: 'tableAlignment',

  addCommands: () => ({
    changeTableColumnAlignment:
      (align) =>
      ({ state, tr }) => {
        const table = tableAtCaret(state)
        for (const cell of table?.rows.map((cells) => cells[table.column]) ?? []) {
          if (cell) tr.setNodeAttribute(cell.position, 'align', align)
        }
        return table !== null
      },
    normalizeRowCellsAlignment:
      (offset) =>
      ({ state, tr }) => {
        const table = tableAtCaret(state)
        table?.rows[table.row + offset]?.forEach(({ position }, column) => {
          tr.setNodeAttribute(position, 'align', table.rows[table.row]?.[column]?.align ?? '')
        })
        return table !== null
      },
  }),
})
