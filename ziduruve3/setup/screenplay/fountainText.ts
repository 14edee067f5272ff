import { DOMParser as SchemaParser, DOMSerializer, Fragment, Slice } from '@tiptap/pm/model'
import type { Node, ResolvedPos, Schema } from '@tiptap/pm/model'
import { Converter } from '../../formats/screenplay/converter'
import { FountainFormatter } from '../../formats/screenplay/fountain/formatter'
import {
  classifyLine,
  hasScenePrefix,
  isInCapitals,
} from '../../formats/screenplay/fountain/lineKinds'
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

/** "12 INT. HALL 12" and "12. INT. HALL", as scripts are printed, are "INT. HALL #12#". */
function withNumberBehind(line: string): string {
  const [first = '', ...words] = line.trim().split(/\s+/)
  const [number] = /^\d+[A-Z]?(?=\.?$)/.exec(first) ?? []
  if (!number || !hasScenePrefix(words[0] ?? '') || !isInCapitals(line)) return line
  if (words.at(-1) === first) words.pop()
  return `${words.join(' ')} #${number}#`
}

/** Nobody is called "INT. HALL" or says it, though many scripts have no empty lines around it, and PDFs none at all. */
function withBlankLines(text: string, hasHeadings = false): string {
  const standsAlone = (line: string) =>
    !/^\s*[.>]/.test(line) && isInCapitals(line) && /^(scene|transition)/.test(classifyLine(line))
  const hasWords = (line = '') => /[\p{L}\d]/u.test(line)
  const lines = text.split('\n').map(withNumberBehind)
  const isTorn = (line: string, above = '') =>
    hasWords(line) && hasWords(above) && (standsAlone(line) || standsAlone(above))
  const parted = lines.map((line, row) => {
    if (!isTorn(line, lines[row - 1])) return line
    // What goes on below a scene is action, such as "CLOSE ON ANNE", which would say all the rest.
    const isName = !standsAlone(line) && classifyLine(line, '', lines[row + 1]) === 'character'
    return isName && !hasHeadings ? `\n!${line}` : `\n${line}`
  })
  return parted.join('\n')
}

export function readFountain(schema: Schema, text: string): Fragment {
  const root = new FountainParser().parseBody(withBlankLines(text))
  const html = withPlainBlanks(new Converter().convert(root, 'edit'))
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html')
  return SchemaParser.fromSchema(schema).parse(body, { preserveWhitespace: true }).content
}

/** Lines of action go on in other lines, but not in spoken ones, names and titles. */
export function readScript(schema: Schema, text: string, { depth }: ResolvedPos): Slice {
  const content = readFountain(schema, text.replace(/\r\n?/g, '\n'))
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
    ? withBlankLines(plain, true).replace(/(?<=.\n)(\(.+\)\n)\n(?=.)/g, '$1')
    : plain
  const areParagraphs =
    /<p\b/i.test(html) &&
    /\n\n[ \u00a0]?\n\n/.test(lines) &&
    !lines.trimEnd().replaceAll('\n\n', '').includes('\n')
  return (areParagraphs ? lines.replaceAll('\n\n', '\n') : lines).replace(/^[ \u00a0]$/gm, '')
}
