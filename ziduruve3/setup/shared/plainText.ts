/*
 * Decides how the editor reads and writes plain text in the clipboard. Pasted text becomes
 * paragraphs, or table rows if cells are selected and it holds a tab; both take the marks at the
 * caret. A copy goes the other way: writeText takes off lone wrappers, then linesOf walks down the
 * nodes and hands up arrays of lines, which are joined last.
 */
import { Extension } from '@tiptap/core'
import { Fragment, type Mark, type Node, type Schema, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { CellSelection, tableNodeTypes } from '@tiptap/pm/tables'
import { LINE_SEPARATOR, MOST_LINES } from '../../formats/html/repair/longBlocks'
import { itemLines } from '../../formats/itemLines'
import { withPlainBlanks } from '../../formats/keepBlanks'
import { leafText } from '../base/fittedPastes'
import { withLastLine } from '../base/wholeLines'

/**
 * Each line is a paragraph, as if it were typed: an empty one separates stanzas. Those within a paragraph
 * stay there, unless they are hundreds.
 */
function readText(text: string, schema: Schema, marks: readonly Mark[]): Slice {
  // Splitting stops at MOST_LINES pieces, so an equal length means that many or more.
  const isLong = text.split(LINE_SEPARATOR, MOST_LINES).length === MOST_LINES
  const paragraphs = text
    .split(isLong ? /\r\n?|[\n\v\f\x85\u2028\u2029]/ : /\r\n?|[\n\f\x85]/)
    .map((line) => schema.node('paragraph', null, line ? schema.text(line, marks) : undefined))
  // Open by one level at both ends, so the first and last lines can join the paragraph around the
  // caret.
  return new Slice(Fragment.from(paragraphs), 1, 1)
}

/** Over selected cells, tabs part the cells of a row, as spreadsheets write them. */
function readCells(text: string, schema: Schema, marks: readonly Mark[]): Slice {
  const { row, cell } = tableNodeTypes(schema)
  const paragraph = cell.contentMatch.defaultType!
  // The line break at the end goes first, or it would add a row with one empty cell:
  // "a\tb\nc\td\n" gives two rows of two.
  const rows = text
    .replace(/\r?\n$/, '')
    .split(/\r\n?|\n/)
    .map((line) => {
      const cells = line.split('\t').map((words) => {
        const content = words ? schema.text(words, marks) : null
        return cell.create(null, paragraph.create(null, content))
      })
      return row.create(null, cells)
    })
  return new Slice(Fragment.from(rows), 0, 0)
}

/**
 * Wrappers come off while each holds a single child, so one item copied alone gives just its
 * words, while a list of two items stays a list.
 */
function writeText(content: Fragment): string {
  const [only] = content.content
  // A piece of one item is no list.
  if (content.childCount === 1 && only?.childCount === 1 && !only.isTextblock) {
    return writeText(only.content)
  }
  return content.content.flatMap(linesOf).join('\n')
}

function linesOf(node: Node): string[] {
  // An empty paragraph gives one empty line, not none, so blank lines between stanzas survive the
  // copy.
  if (node.isLeaf || node.isTextblock) return inlineText(node).split('\n')
  switch (node.type.name) {
    case 'bulletList':
    case 'orderedList':
    case 'taskList':
      return node.children.flatMap((item, index) =>
        itemLines(linesOf(item), placeOf(node, item, index)),
      )
    case 'descriptionList':
      return node.children.map((item) =>
        [item.attrs.attribute, linesOf(item).join('\n')].filter(Boolean).join(' '),
      )
    case 'footnote':
      return [`[^${node.attrs.name}]: ${node.children.flatMap(linesOf).join('\n')}`]
    case 'tableRow':
      // Lines within a cell are joined by blanks, since a line break would end the row for a
      // reader of tab-separated text.
      return [node.children.map((cell) => linesOf(cell).join(' ')).join('\t')]
  }
  return node.children.flatMap(linesOf)
}

/** As in the view, which copies in the same form. */
function placeOf(list: Node, item: Node, index: number) {
  // In a list that starts at 3, the item with index 2 gets the number 5. For other lists the
  // number stays undefined, as does checked outside task lists, where false would mean an open
  // task. An item counts as cut if it begins with a list.
  return {
    number: list.type.name === 'orderedList' ? list.attrs.start + index : undefined,
    checked: list.type.name === 'taskList' ? Boolean(item.attrs.checked) : undefined,
    isCut: item.firstChild?.type.spec.group?.includes('list'),
  }
}

function inlineText(node: Node): string {
  return node.isLeaf ? leafText(node) : node.textBetween(0, node.content.size, '\n', leafText)
}

/** Plain text in the clipboard: what is copied here comes back line by line. */
export const plainText = Extension.create({
  name: 'plainText',

  addProseMirrorPlugins() {
    const { schema } = this.editor
    return [
      new Plugin({
        props: {
          clipboardTextParser(text, $context, _plain, { state }) {
            const isTable = state.selection instanceof CellSelection && text.includes('\t')
            return (isTable ? readCells : readText)(text, schema, $context.marks())
          },
          clipboardTextSerializer(slice) {
            const isOneBlock = slice.content.childCount === 1
            const line = schema.node('paragraph')
            const { content } = isOneBlock ? slice : withLastLine(line, null, slice)
            return withPlainBlanks(writeText(content))
          },
        },
      }),
    ]
  },
})
