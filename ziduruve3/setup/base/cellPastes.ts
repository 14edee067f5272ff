import { Extension } from '@tiptap/core'
import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import {
  cellAround,
  CellSelection,
  selectedRect,
  TableMap,
  tableNodeTypes,
} from '@tiptap/pm/tables'
import { joinedLines } from './fittedPastes'
import { isOfCells, linesIn } from './wholeLines'

/** What stands in cells, row by row. Nothing is given for the further places of a merged cell. */
type Given = Fragment | undefined
type Grid = Given[][]

function inRows(cells: Given[], width: number): Grid {
  const height = Math.ceil(cells.length / width)
  return Array.from({ length: height }, (_, row) => cells.slice(row * width, (row + 1) * width))
}

/** A merged cell stands at the first of its places. */
function gridOf(table: Node): Grid {
  const contents = new Map<number, Fragment>()
  table.descendants((cell, position, parent) => {
    if (parent === table) return true
    contents.set(position, cell.firstChild?.content ?? Fragment.empty)
    return false
  })
  const { map, width } = TableMap.get(table)
  const cells = map.map((position) => {
    const content = contents.get(position)
    contents.delete(position)
    return content
  })
  return inRows(cells, width)
}

/** Some cells are copied as rows, for which the core would leave an empty line where it wraps them. */
function asTable(slice: Slice): Slice {
  const first = slice.content.firstChild
  if (first?.type.spec.tableRole !== 'row') return slice
  const { table } = tableNodeTypes(first.type.schema)
  return new Slice(Fragment.from(table.create(null, slice.content)), 0, 0)
}

/** The cells of a slice that consists of them. */
function copiedCells(slice: Slice): Grid | undefined {
  if (!isOfCells(slice)) return undefined
  const blocks = asTable(slice).content.content
  return blocks.flatMap((block) => (block.type.spec.tableRole === 'table' ? gridOf(block) : []))
}

/** What a single cell holds, merged or not, which is no cell where it is put. */
export function wordsOfCell(slice: Slice): Slice | undefined {
  const [cell, ...others] = copiedCells(slice)?.flat().filter(Boolean) ?? []
  return cell && others.length === 0 ? new Slice(cell, 0, 0) : undefined
}

/** Lines fill the selected cells one after another. Those that are left over stay in the last. */
function spread(given: Fragment[], state: EditorState): Grid {
  const lines = given.slice(0, given.findLastIndex(({ size }) => size > 0) + 1)
  if (lines.length < 2) return [lines]
  const { left, right, top, bottom } = selectedRect(state)
  const last = (right - left) * (bottom - top) - 1
  const cells = Array.from({ length: last + 1 }, (_, index) => {
    const own = lines.slice(index, index < last ? index + 1 : undefined)
    return own.length > 0 ? joinedLines(own, state.schema) : undefined
  })
  return inRows(cells, right - left)
}

function enlarged(table: Node, width: number, height: number): Node {
  const { row, cell } = tableNodeTypes(table.type.schema)
  const map = TableMap.get(table)
  const cells = (count: number, type = cell) =>
    Array.from({ length: Math.max(count, 0) }, () => type.createAndFill()!)
  const wider = table.children.map((given) => {
    const added = cells(width - map.width, given.lastChild?.type)
    return given.copy(given.content.append(Fragment.from(added)))
  })
  const below = Array.from({ length: Math.max(height - map.height, 0) }, () =>
    row.create(null, cells(Math.max(width, map.width))),
  )
  return table.copy(Fragment.from([...wider, ...below]))
}

/** The table with other lines in the cells at these positions. */
function withLines(table: Node, lines: Map<number, Fragment[]>): Node {
  const rows: Node[] = []
  table.forEach((row, start) => {
    const cells: Node[] = []
    row.forEach((cell, offset) => {
      const given = lines.get(start + 1 + offset)
      const paragraph = given && cell.firstChild?.copy(joinedLines(given, table.type.schema))
      cells.push(paragraph ? cell.copy(Fragment.from(paragraph)) : cell)
    })
    rows.push(row.copy(Fragment.from(cells)))
  })
  return table.copy(Fragment.from(rows))
}

/**
 * Only what stands in the cells changes. As in a spreadsheet, what fits into the selection several
 * times is repeated, and what is larger goes on beyond it. A merged cell takes all that falls to it.
 */
function fillCells(state: EditorState, grid: Grid): Transaction {
  const { table, tableStart, top, bottom, left, right } = selectedRect(state)
  const fitted = (selected: number, given: number) => (selected % given === 0 ? selected : given)
  const height = fitted(bottom - top, grid.length)
  const width = fitted(right - left, grid[0]!.length)
  const larger = enlarged(table, left + width, top + height)
  const { map, width: columns } = TableMap.get(larger)

  const lines = new Map<number, Fragment[]>()
  let last = top * columns + left
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      const place = (top + row) * columns + left + column
      const cell = lines.get(map[place]!) ?? []
      lines.set(map[place]!, cell)
      const content = grid[row % grid.length]![column % grid[0]!.length]
      if (!content || cell.includes(content)) continue
      if (content.size > 0) cell.push(content)
      last = place
    }
  }

  const filled = withLines(larger, lines)
  const tr = state.tr.replaceWith(tableStart, tableStart + table.content.size, filled.content)
  const end = TableMap.get(filled).map[last]!
  const $end = tr.doc.resolve(tableStart + end + filled.nodeAt(end)!.nodeSize - 1)
  return tr.setSelection(Selection.near($end, -1))
}

/** The core would lead on to the next text, and what is typed would join its words. */
function withLastTable(state: EditorState, slice: Slice): Transaction | undefined {
  const { content, openStart, openEnd } = slice
  const { lastChild } = content
  if (lastChild?.type.spec.tableRole !== 'table') return undefined
  const isWhole = content.childCount + openStart + openEnd === 1
  const tr = isWhole ? state.tr.replaceSelectionWith(lastChild) : state.tr.replaceSelection(slice)
  let end: number | undefined
  tr.mapping.maps.at(-1)?.forEach((_from, _to, newFrom, newTo) => {
    tr.doc.nodesBetween(newFrom, newTo, (node, position) => {
      // What is left of a table that was partly selected lies there, too.
      const isPasted = node.eq(lastChild) || end === undefined
      if (node.type.spec.tableRole === 'table' && isPasted) end = position + node.nodeSize
    })
  })
  return end === undefined ? tr : tr.setSelection(Selection.near(tr.doc.resolve(end), -1))
}

/** Not where words above or below a table are selected as well. */
function isWithinCells({ selection }: EditorState): boolean {
  const [start, end] = [selection.$from, selection.$to].map((place) => cellAround(place)?.pos)
  return selection instanceof CellSelection || (start !== undefined && start === end)
}

function pasted(state: EditorState, slice: Slice): Transaction | undefined {
  const isOverCells = state.selection instanceof CellSelection
  const grid = copiedCells(slice) ?? (isOverCells && spread(linesIn(slice.content), state))
  if (!grid) return withLastTable(state, slice)
  // Nothing that a cell could hold.
  if (!grid[0]?.[0]) return state.tr
  const words = isOverCells ? undefined : wordsOfCell(slice)
  if (words) return state.tr.replaceSelection(words)
  return isWithinCells(state) ? fillCells(state, grid) : withLastTable(state, asTable(slice))
}

/** What is cut from cells can be pasted back: the core would leave the caret in the last of them. */
function keepCutCells(
  transactions: readonly Transaction[],
  { selection }: EditorState,
  { tr }: EditorState,
): Transaction | null {
  const isCut = transactions.some((given) => given.getMeta('uiEvent') === 'cut')
  if (!isCut || !(selection instanceof CellSelection)) return null
  const map = (cells: Selection, { doc, mapping }: Transaction) => cells.map(doc, mapping)
  return tr.setSelection(transactions.reduce(map, selection))
}

/**
 * One copied cell is its text. In a table, further cells, and whatever is pasted over selected cells, go
 * into the cells that are there. Elsewhere the caret stays in the table that was pasted.
 */
export const cellPastes = Extension.create({
  name: 'cellPastes',

  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction: keepCutCells,
      props: {
        handlePaste({ state, dispatch }, _event, slice) {
          const tr = pasted(state, slice)
          if (tr) dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
          return Boolean(tr)
        },
      },
    }),
  ],
})
