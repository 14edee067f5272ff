import { DOMParser as SchemaParser, DOMSerializer, Fragment, Slice } from '@tiptap/pm/model'
import type { Node, ResolvedPos, Schema } from '@tiptap/pm/model'
import { Converter } from '../../formats/screenplay/converter'
import { FountainFormatter } from '../../formats/screenplay/fountain/formatter'
import { classifyLine, hasScenePrefix } from '../../formats/screenplay/fountain/lineKinds'
import { FountainParser } from '../../formats/screenplay/fountain/parser'
import { withPlainBlanks } from '../../formats/screenplay/html/reading'
import { wholeBlocks } from '../base/belowElement'

const areCells = ({ firstChild }: Fragment) => firstChild?.type.spec.tableRole === 'row'

/** `source` is the text from which the document was read. */
export function writeScript(schema: Schema, content: Fragment, source: string): string {
  const container = document.createElement('div')
  const blocks = areCells(content)
    ? [schema.node('table', null, content)]
    : content.content.flatMap((node) => wholeBlocks(node))
  const serializer = DOMSerializer.fromSchema(schema)
  for (const block of blocks) container.append(serializer.serializeNode(block))
  return new FountainFormatter(source).format(container.innerHTML)
}

const standsAlone = (line: string) => /^(scene|transition)/.test(classifyLine(line))

/** Nobody is called "INT. HALL" or "CUT TO:", though many scripts go on right below. */
function withoutFalseNames(text: string): string {
  const given = text.split('\n')
  const lines: string[] = []
  for (const [row, line] of given.entries()) {
    const isName = classifyLine(line, lines.at(-1), given[row + 1]) === 'character'
    lines.push(line)
    if (isName && standsAlone(line)) lines.push('')
  }
  return lines.join('\n')
}

export function readFountain(schema: Schema, text: string): Fragment {
  const root = new FountainParser().parseBody(withoutFalseNames(text))
  const html = withPlainBlanks(new Converter().convert(root, 'edit'))
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html')
  return SchemaParser.fromSchema(schema).parse(body, { preserveWhitespace: true }).content
}

/** Scenes and transitions stand apart from what touches them. */
function withBlankLines(text: string): string {
  const lines = text.split('\n')
  const isTorn = (line: string, above = '') =>
    line !== '' && above !== '' && (standsAlone(line) || standsAlone(above))
  return lines.map((line, row) => (isTorn(line, lines[row - 1]) ? `\n${line}` : line)).join('\n')
}

/** Lines of action go on in other lines, but not in spoken ones, names and titles. */
export function readScript(schema: Schema, text: string, { depth }: ResolvedPos): Slice {
  const lines = text.replace(/\r\n?/g, '\n')
  // No empty lines are copied from a PDF, and nobody is called "INT. HALL".
  const isFromPdf = hasScenePrefix(lines) && !lines.trimEnd().includes('\n\n')
  const content = readFountain(schema, isFromPdf ? withBlankLines(lines) : lines)
  const isOpen = (node: Node | null) => Number(node?.type.name === 'paragraph' && depth !== 2)
  return new Slice(content, isOpen(content.firstChild), isOpen(content.lastChild))
}

/** Whatever the lines look like, they go on from the one that holds the caret. */
export function readLines(schema: Schema, text: string, { parent }: ResolvedPos): Slice {
  const kind = parent.type.name === 'dialogue' ? 'dialogue' : 'paragraph'
  // A name or title cannot go on in a line below.
  const isNameOrTitle = ['character', 'sceneHeadingTitle'].includes(parent.type.name)
  const words = isNameOrTitle ? text.replace(/[\r\n]+$/, '') : text
  const lines = words.split(/[\r\n]+/).map((line) => {
    const action = readFountain(schema, `!${line}`).firstChild
    return schema.node(kind, null, action?.content)
  })
  return new Slice(Fragment.from(lines), 1, 1)
}

/** A page copies its paragraphs with an empty line between them, and an empty one as a blank. */
export function linesOfPage(text: string, html: string): string {
  const plain = text.replace(/\r\n?/g, '\n')
  // Pages show scenes and transitions as headings, below which no empty line is copied, and a speech in paragraphs.
  const lines = /<h\d\b/i.test(html)
    ? withBlankLines(plain).replace(/(?<=.\n)(\(.+\)\n)\n(?=.)/g, '$1')
    : plain
  const areParagraphs =
    /<p\b/i.test(html) &&
    /\n\n[ \u00a0]?\n\n/.test(lines) &&
    !lines.trimEnd().replaceAll('\n\n', '').includes('\n')
  return (areParagraphs ? lines.replaceAll('\n\n', '\n') : lines).replace(/^[ \u00a0]$/gm, '')
}
