import type { Element } from 'hast'
import { attribute, element } from '../tree'

/** As in browsers. */
const MAX_COLSPAN = 1000
/** A table that is wider has a needless span, even if its cells fit. */
const MAX_SOUND_WIDTH = 100
const MAX_GAPS_PER_CELL = 5

interface Place {
  cell: Element
  column: number
  columns: number
  row: number
  rows: number
}

/**
 * Gives the rows such spans and cells that they fill a rectangle, as the editor wants them: it
 * would itself pad a row at its start, and fill a needless span with thousands of cells.
 */
export function fitGrid(sections: Element[][]): Element[] {
  const rows = sections.flat()
  const places = placeCells(sections)
  const width = places.reduce((most, { column, columns }) => Math.max(most, column + columns), 0)
  const isSound = coveredColumns(places, rows.length).every((covered) => covered === width)
  if (isSound && width <= MAX_SOUND_WIDTH) {
    places.forEach(writeSpans)
    return rows
  }

  // What no cell begins in is not to be seen.
  const columnsBefore = countBefore(places.map(({ column }) => column))
  const rowsBefore = countBefore(places.map(({ row }) => row))
  const fitted = places.map(({ cell, column, columns, row, rows }) => {
    const place = { cell, column: columnsBefore(column), row: rowsBefore(row) }
    return Object.assign(place, {
      columns: columnsBefore(column + columns) - place.column,
      rows: rowsBefore(row + rows) - place.row,
    })
  })
  const keptRows = rows.filter((_, row) => rowsBefore(row) < rowsBefore(row + 1))
  const gaps = coveredColumns(fitted, keptRows.length).map(
    (covered) => columnsBefore(width) - covered,
  )
  const isSparse = gaps.reduce((sum, gap) => sum + gap, 0) > MAX_GAPS_PER_CELL * places.length
  // Where each row's cells reach below the next row's, most of the grid is empty.
  if (isSparse && places.some((place) => place.rows > 1)) {
    for (const { cell } of places) cell.properties.rowSpan = undefined
    return fitGrid(sections)
  }
  if (isSparse && columnsBefore(width) > MAX_SOUND_WIDTH) {
    for (const { cell } of places) cell.properties.colSpan = undefined
    return fitGrid(sections.map((section) => section.flatMap(inSoundWidth)))
  }

  fitted.forEach(writeSpans)
  gaps.forEach((gap, row) => {
    const colSpan = isSparse ? gap : undefined
    for (; gap > 0; gap -= colSpan ?? 1) {
      keptRows[row]?.children.push(element('td', { colSpan }, [element('p')]))
    }
  })
  return keptRows
}

/** One row of thousands of cells would have all the others filled up to its length. */
function inSoundWidth(row: Element): Element[] {
  const rows = Array.from({ length: Math.ceil(row.children.length / MAX_SOUND_WIDTH) }, (_, at) =>
    row.children.slice(at * MAX_SOUND_WIDTH, (at + 1) * MAX_SOUND_WIDTH),
  )
  return rows.map((children) => ({ ...row, children }))
}

/** For formats whose cells reach over one row only: an empty cell stands where one from above did. */
export function withoutRowSpans(rows: Element[]): Element[] {
  const cells = rows.map((): Element[] => [])
  const byColumn = placeCells([rows]).sort((left, right) => left.column - right.column)
  for (const { cell, columns, row, rows: count } of byColumn) {
    cells[row]!.push({ ...cell, properties: { ...cell.properties, colSpan: columns } })
    for (let below = row + 1; below < row + count; below++) {
      cells[below]!.push(element('td', { colSpan: columns }, [element('p')]))
    }
  }
  return rows.map((row, index) => ({ ...row, children: cells[index]! }))
}

/** Cells take the first free columns, as in a browser, but a wide one ends before the next. */
function placeCells(sections: Element[][]): Place[] {
  const places: Place[] = []
  let row = 0
  for (const section of sections) {
    const end = row + section.length
    /** For each column, the first row that no cell above reaches. */
    const free: number[] = []
    const isFree = (column: number) => (free[column] ?? 0) <= row
    for (const { children } of section) {
      let column = 0
      for (const cell of children) {
        if (cell.type !== 'element') continue
        while (!isFree(column)) column++
        const wanted = Math.min(countOf(cell, 'colSpan') || 1, MAX_COLSPAN)
        // Zero reaches to the section's end.
        const rows = Math.min(countOf(cell, 'rowSpan') || Infinity, end - row)
        const place = { cell, column, columns: 0, row, rows }
        while (place.columns < wanted && isFree(column)) {
          free[column++] = row + rows
          place.columns++
        }
        places.push(place)
      }
      row++
    }
  }
  return places
}

function writeSpans({ cell: { properties }, columns, rows }: Place): void {
  // The widths are listed by column.
  if (properties.colSpan !== undefined && Number(properties.colSpan) !== columns) {
    properties.colwidth = undefined
  }
  properties.colSpan = columns === 1 && properties.colSpan === undefined ? undefined : columns
  properties.rowSpan = rows === 1 && properties.rowSpan === undefined ? undefined : rows
}

/** Read as in a browser, but for "100%", which is meant as the whole width. */
function countOf(cell: Element, name: 'colSpan' | 'rowSpan'): number {
  const [, count, percent] = /^\s*(\d+)(%?)/.exec(attribute(cell, name)) ?? []
  return percent ? Infinity : Number(count ?? 1)
}

/** How many columns of each row hold a cell. */
function coveredColumns(places: Place[], rowCount: number): number[] {
  const changes = new Array<number>(rowCount + 1).fill(0)
  for (const { row, rows, columns } of places) {
    changes[row]! += columns
    changes[row + rows]! -= columns
  }
  let covered = 0
  return changes.slice(0, rowCount).map((change) => (covered += change))
}

/** A function that tells how many of the different numbers are smaller than its argument. */
function countBefore(numbers: number[]): (limit: number) => number {
  const known = new Set(numbers)
  const last = numbers.reduce((most, number) => Math.max(most, number), -1)
  let count = 0
  const counts = Array.from({ length: last + 1 }, (_, index) =>
    known.has(index) ? count++ : count,
  )
  return (limit) => counts[limit] ?? count
}
