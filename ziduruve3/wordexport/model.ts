// What is left of a document between its HTML and the Word writer.

export interface TextProperties {
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
  position?: 'superscript' | 'subscript'
  /** Colours are "#rrggbb". */
  color?: string
  backgroundColor?: string
  link?: string
  code?: boolean
}

export interface TextInline {
  kind: 'text'
  text: string
  properties: TextProperties
}

export interface BreakInline {
  kind: 'break'
  type: 'br' | 'page'
}

/** A side that the element does not give is 0. */
export interface ImageInline {
  kind: 'image'
  src: string
  w: number
  h: number
}

export type Inline = TextInline | BreakInline | ImageInline

/** Headings, quotations and code are told apart by `style`, the id of a style of the templates. */
export interface DocxParagraph {
  kind: 'paragraph'
  style?: string
  /** Goes on with a list item of this level, below a list that lies in the item. */
  itemLevel?: number
  rightToLeft?: boolean
  inlines: Inline[]
}

export interface RuleParagraph {
  kind: 'rule'
}

export type Numbering = 'decimal' | 'lowerLetter' | 'upperLetter' | 'lowerRoman' | 'upperRoman'

/** The items of one list share one such record, and with it their count. */
export interface DocxList {
  type: 'unordered' | 'ordered' | 'task'
  indentLevel: number
  start: number
  numbering: Numbering
}

export interface ListItemParagraph {
  kind: 'listItem'
  list: DocxList
  checked: boolean
  rightToLeft?: boolean
  inlines: Inline[]
}

export interface DocxTableCell {
  header: boolean
  columnSpan: number
  rowSpan: number
  paras: Block[]
}

export interface DocxTableRow {
  header: boolean
  cells: DocxTableCell[]
}

/** Every row fills all `columnCount` columns, together with the cells that span into it. */
export interface DocxTable {
  kind: 'table'
  rows: DocxTableRow[]
  columnCount: number
  /** Only places its cells side by side, in equal widths and without borders. */
  pseudo: boolean
}

export type Block = DocxParagraph | RuleParagraph | ListItemParagraph | DocxTable

/** Each section begins on a new page. */
export type Section = Block[]

export type DocxMode = 'word' | 'screenplay'
