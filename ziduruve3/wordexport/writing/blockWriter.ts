/*
 * Turns the model's blocks into docx paragraphs and tables, in the order given. Each block is
 * sorted by kind, and the inline content of paragraphs and list items goes through buildWordRuns.
 * Table cells lead back into buildWordBlocks, so a list in a cell is numbered like one outside.
 * The map of ordered lists is the only state that changes, and all sections of a document share it
 * through one writer.
 */
import {
  AlignmentType,
  BorderStyle,
  Paragraph,
  Table,
  TableCell,
  TableRow,
  WidthType,
  type IParagraphOptions,
} from 'docx'
import type { Block, DocxList, DocxTable, DocxTableCell, ListItemParagraph } from '../model'
import { itemIndent, numbersFrom } from '../templates/numbering'
import { buildWordRuns, type PictureLoader } from './runs'

const RULE = { style: BorderStyle.SINGLE, size: 6, space: 1, color: 'auto' }
const NO_BORDER = { style: BorderStyle.NONE, size: 1, color: 'FFFFFF' }
const allSides = <Value>(value: Value) => ({ top: value, bottom: value, left: value, right: value })
const percent = (size: number) => ({ size, type: WidthType.PERCENTAGE })

/** Writes the blocks of one document. */
export class BlockWriter {
  /** Each ordered list counts by itself. */
  private readonly instances = new Map<DocxList, number>()

  constructor(private readonly loadPicture: PictureLoader) {}

  async buildWordBlocks(blocks: Block[]): Promise<(Paragraph | Table)[]> {
    const written: (Paragraph | Table)[] = []
    // Waiting for each block before the next keeps the output in document order.
    for (const block of blocks) written.push(await this.block(block))
    return written
  }

  private async block(block: Block): Promise<Paragraph | Table> {
    if (block.kind === 'table') return this.table(block)
    if (block.kind === 'rule') return new Paragraph({ border: { bottom: RULE } })
    const children = await buildWordRuns(block.inlines, !!block.rightToLeft, this.loadPicture)
    const direction = { bidirectional: block.rightToLeft }
    if (block.kind === 'paragraph') {
      const { style, itemLevel } = block
      // Compares with undefined because level 0 is a real level and must still get its indent.
      const indent = itemLevel === undefined ? undefined : { left: itemIndent(itemLevel) }
      return new Paragraph({ style, indent, ...direction, children })
    }
    return new Paragraph({ style: 'ListParagraph', ...direction, ...this.marker(block), children })
  }

  private marker({ list, checked }: ListItemParagraph): IParagraphOptions {
    const level = list.indentLevel
    switch (list.type) {
      case 'unordered':
        return { bullet: { level } }
      case 'task':
        return { numbering: { reference: checked ? 'checked' : 'unchecked', level } }
      case 'ordered': {
        // Items of one list must share the same list object, as the map goes by identity. The
        // first list gets 0, the next 1. Nothing is awaited between reading the size and storing
        // the number, so sections written at the same time cannot take the same one.
        const instance = this.instances.get(list) ?? this.instances.size
        this.instances.set(list, instance)
        const { start, numbering } = list
        // A list from 3 cannot use 'numbers' and takes the reference from numbersFrom(3,
        // 'decimal').
        const isPlain = start === 1 && numbering === 'decimal'
        const reference = isPlain ? 'numbers' : numbersFrom(start, numbering)
        return { numbering: { reference, level, instance } }
      }
    }
  }

  private async table(table: DocxTable): Promise<Table> {
    const rows: TableRow[] = []
    for (const { cells, header } of table.rows) {
      const children: TableCell[] = []
      for (const cell of cells) children.push(await this.cell(cell, table))
      rows.push(new TableRow({ children, tableHeader: header || undefined }))
    }
    return new Table({ rows, alignment: AlignmentType.CENTER, width: percent(100) })
  }

  private async cell({ paras, columnSpan, rowSpan }: DocxTableCell, table: DocxTable) {
    return new TableCell({
      children: await this.buildWordBlocks(paras),
      columnSpan: columnSpan > 1 ? columnSpan : undefined,
      rowSpan: rowSpan > 1 ? rowSpan : undefined,
      ...(table.pseudo && {
        borders: allSides(NO_BORDER),
        margins: allSides(0),
        width: percent((100 * columnSpan) / table.columnCount),
      }),
    })
  }
}
