/*
 * Reads an HTML table into rows of cells and makes a full grid of them. convertTableNode gathers
 * the rows in document order, with the caller's function reading each cell's content. Then
 * completeGrid changes those rows in place: it cuts spans to fit, merges surplus cells and fills
 * short rows. It needs all rows at once, since a span reaches into later ones.
 */
import type { Element } from 'hast'
import { isTag } from '../../formats/html/tree'
import type { Block, DocxTable, DocxTableCell, DocxTableRow } from '../model'
import { countIn } from './elements'

/** Word refuses a file with a wider table. */
const MAX_COLUMNS = 63

type CellReader = (cell: Element) => Block[]

function convertTableRowNode(row: Element, header: boolean, readCell: CellReader): DocxTableRow {
  const cells = row.children
    .filter((child) => isTag(child, 'td', 'th'))
    .map((cell) => ({
      header: cell.tagName === 'th',
      columnSpan: countIn(cell, 'colSpan') || 1,
      rowSpan: countIn(cell, 'rowSpan') || 1,
      paras: readCell(cell),
    }))
  return { header, cells }
}

function rowsOf(parent: Element, readCell: CellReader): DocxTableRow[] {
  return parent.children.flatMap((child) => {
    if (isTag(child, 'tr')) return convertTableRowNode(child, parent.tagName === 'thead', readCell)
    return isTag(child, 'thead', 'tbody', 'tfoot') ? rowsOf(child, readCell) : []
  })
}

/**
 * HTML allows ragged rows and spans that overlap or overhang; Word needs a full grid. What stands in
 * columns beyond its last joins the cell before.
 */
function completeGrid(rows: DocxTableRow[]): number {
  const takenColumns = rows.map(() => new Set<number>())
  let columnCount = 0
  let lastCell: DocxTableCell | undefined

  rows.forEach((row, rowIndex) => {
    const taken = takenColumns[rowIndex]!
    let column = 0
    row.cells = row.cells.filter((cell) => {
      // Steps over columns held from above: if a cell at column 0 spans two rows, the next row's
      // first cell goes to column 1.
      while (taken.has(column)) column++
      if (column >= MAX_COLUMNS) {
        // This cell can lie in an earlier row, when spans from above fill the whole of this one.
        lastCell?.paras.push(...cell.paras)
        return false
      }
      cell.rowSpan = Math.min(cell.rowSpan, rows.length - rowIndex)
      const spannedRows = takenColumns.slice(rowIndex, rowIndex + cell.rowSpan)
      const first = column
      const end = Math.min(first + cell.columnSpan, MAX_COLUMNS)
      // Stops at a column already held: a span of 2 from column 0 shrinks to 1 if column 1 is
      // taken.
      for (; column < end && !taken.has(column); column++) {
        for (const spanned of spannedRows) spanned.add(column)
      }
      cell.columnSpan = column - first
      lastCell = cell
      return true
    })
    columnCount = Math.max(columnCount, column)
  })

  const emptyCell = (): DocxTableCell => ({ header: false, columnSpan: 1, rowSpan: 1, paras: [] })
  rows.forEach((row, rowIndex) => {
    // Waits for the final width. With 3 columns and 1 taken, by the row's own cells or from above,
    // 2 cells are added.
    row.cells.push(...Array.from({ length: columnCount - takenColumns[rowIndex]!.size }, emptyCell))
  })
  return columnCount
}

/** None for a table without cells, which Word refuses. */
export function convertTableNode(table: Element, readCell: CellReader): DocxTable[] {
  const rows = rowsOf(table, readCell)
  const columnCount = completeGrid(rows)
  const pseudo = table.properties.dataPseudo !== undefined
  return columnCount > 0 ? [{ kind: 'table', rows, columnCount, pseudo }] : []
}
