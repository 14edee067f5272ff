import { goesOn, writtenNumber } from '@shared/text/writtenNumbers'
import type {
  Blockquote,
  Code,
  List,
  ListItem,
  Nodes,
  Paragraph,
  PhrasingContent,
  RootContent,
} from 'mdast'
import { matchAt } from '../inlineAtoms'
import { isProse } from '../isProse'
import { emptyParagraph, emptyParagraphsBetween } from '../joining'
import type { Footnote } from '../nodes'
import { splitLines } from '../splitLines'
import { environmentAt } from '../texEnvironment'
import { parseMarkdown } from './parseMarkdown'

type Blocks = Blockquote['children']

const firstLine = (node: Nodes) => node.position?.start.line ?? 0
const startOf = (node: Nodes) => node.position?.start.offset ?? 0
const endOf = (node: Nodes) => node.position?.end.offset ?? 0

/** A list's own end may include the empty lines after it. */
function lastLine(node: Nodes): number {
  if (node.type !== 'list' && node.type !== 'listItem') return node.position?.end.line ?? 0
  const last = node.children.at(-1)
  return last ? lastLine(last) : firstLine(node)
}

/**
 * Turns parsed blocks into the blocks that the writer had: it finds footnotes and tasks, parts
 * lists, and brings back the empty paragraphs that the gaps between blocks stand for.
 */
export function readBlocks(parsed: RootContent[], source: string): Blocks {
  const blocks: RootContent[] = []
  for (const node of withDisplayedFormulas(withEnvironments(parsed, source), source)) {
    const previous = blocks.at(-1)
    const read = readBlock(node, source)
    const [first] = read
    const continues = node.type === 'code' && /\s/.test(source.charAt(startOf(node)))
    const isNextLine = previous && gapBetween(previous, node) === 1
    if (previous?.type === 'footnotex' && continues) {
      continueFootnote(previous, node, readLines(node))
    } else if (previous?.type === 'footnotex' && isNextLine && first?.type === 'paragraph') {
      // Others wrap a footnote without indenting it. The writer puts no text right below one.
      continueFootnote(previous, node, first.children)
    } else if (previous?.type === 'paragraph' && isNextLine && continues) {
      blocks.push({ type: 'paragraph', children: readLines(node), position: node.position })
    } else blocks.push(...read)
  }
  return blocks.flatMap((block, index) => {
    const [previous, next] = [blocks[index - 1], blocks[index + 1]]
    if (next?.type === 'paragraph' && gapBetween(block, next) === 1) dropBreakMark(block, source)
    const padding = previous ? emptyParagraphs(previous, block, gapBetween(previous, block)) : []
    return [...padding, ...(block.type === 'paragraph' ? paragraphPerLine(block) : [block])]
  }) as Blocks
}

// Without an empty line or a dollar sign within. Its name may follow, as in "$$ {#eq:one}".
const displayedFormula =
  /\$\$(\s*[^$\s](?:[^$\n]|\n(?![ \t]*(?:>|$)))*)\$\$(?:[ \t]*(\{#[^{}\n]+\}))?[ \t]*$/my

/**
 * Others write a formula on a line of its own, or begin or end one beside its "$$". Its lines were
 * read as text, and some as a list.
 */
function withDisplayedFormulas(parsed: RootContent[], source: string): RootContent[] {
  const blocks: RootContent[] = []
  for (let index = 0; index < parsed.length; index++) {
    const node = parsed[index]!
    blocks.push(node)
    const start = startOf(node)
    const formula = node.type === 'paragraph' && matchAt(displayedFormula, source, start)
    if (!formula) continue
    const [whole, tex = '', name] = formula
    // A quotation has no place for it, and an item begins with a line of text.
    const isWithinLine = source.slice(source.lastIndexOf('\n', start - 1) + 1, start).trim() !== ''
    if (isProse(tex, '', '') || (isWithinLine && !whole.trimEnd().includes('\n'))) continue

    const end = start + whole.trimEnd().length
    let last = index
    while (last < parsed.length - 1 && endOf(parsed[last]!) < end) last++
    // A list may go on below the formula.
    if (endOf(parsed[last]!) > start + whole.length) continue
    const position = { start: node.position!.start, end: parsed[last]!.position!.end }
    blocks.splice(-1, 1, { type: 'blockTex', value: tex.trim(), position })
    if (name) {
      blocks.push(textParagraph(name, { start: position.end, end: position.end }))
    }
    index = last
  }
  return blocks
}

/** Only at the margin: elsewhere the writer escapes them. */
function withEnvironments(parsed: RootContent[], source: string): RootContent[] {
  const blocks: RootContent[] = []
  for (let index = 0; index < parsed.length; index++) {
    const node = parsed[index]!
    const isAtMargin = node.type === 'paragraph' && node.position?.start.column === 1
    const lines = (isAtMargin && environmentAt(source, startOf(node))) || ''
    const end = startOf(node) + lines.length
    let last = index
    while (last < parsed.length - 1 && endOf(parsed[last]!) < end) last++
    const position = { start: node.position!.start, end: parsed[last]!.position!.end }
    // A mark may go on below the lines.
    const isWhole = lines && !source.slice(end, endOf(parsed[last]!)).trim()
    blocks.push(isWhole ? textParagraph(lines, position) : node)
    if (isWhole) index = last
  }
  return blocks
}

function textParagraph(value: string, position: Paragraph['position']): Paragraph {
  return { type: 'paragraph', children: [{ type: 'text', value, position }], position }
}

/** Others break a line with a backslash at its end. Here every line ends by itself. */
function dropBreakMark(block: RootContent, source: string): void {
  const last = block.type === 'paragraph' && block.children.at(-1)
  if (!last || last.type !== 'text') return
  const line = source.slice(startOf(last), last.position?.end.offset)
  if (/(?<!\\)(?:\\\\)*\\$/.test(line)) last.value = last.value.slice(0, -1)
}

function gapBetween(earlier: Nodes, later: Nodes): number {
  return firstLine(later) - lastLine(earlier)
}

function emptyParagraphs(earlier: Nodes | undefined, later: Nodes | undefined, gap: number) {
  return Array.from({ length: emptyParagraphsBetween(earlier, later, gap) }, emptyParagraph)
}

function paragraphPerLine({ children, position }: Paragraph): Paragraph[] {
  return splitLines(children).map((line) => ({ type: 'paragraph', children: line, position }))
}

function readBlock(node: RootContent, source: string): RootContent[] {
  switch (node.type) {
    case 'paragraph':
      return [asFootnote(node, source) ?? asEmptyLine(node) ?? node]
    case 'math':
      return [
        {
          type: 'blockTex',
          value: node.value.replaceAll('\\\\ \n', '\\\\\n'),
          position: node.position,
        },
      ]
    case 'blockquote':
      return [readQuotation(node, source)]
    case 'list':
      return readLists(node, source)
    default:
      return [node]
  }
}

/** Others write an empty line as "<br>", which would be two in a paragraph of its own. */
function asEmptyLine({ children, position }: Paragraph): Paragraph | undefined {
  const [only, second] = children
  const isBreak = !second && only?.type === 'html' && /^<br\b/i.test(only.value)
  return isBreak ? { ...emptyParagraph(), position } : undefined
}

function asFootnote({ children, position }: Paragraph, source: string): Footnote | undefined {
  const [label, colon, ...rest] = children
  if (label?.type !== 'reference' || colon?.type !== 'text') return
  if (source.charAt(startOf(colon)) !== ':') return
  const lead = { ...colon, value: colon.value.slice(1).trimStart() }
  return { type: 'footnotex', name: label.value, children: [lead, ...rest], position }
}

function continueFootnote(footnote: Footnote, below: Nodes, content: PhrasingContent[]): void {
  const breaks = Array.from({ length: gapBetween(footnote, below) }, lineBreak)
  footnote.children.push(...breaks, ...content)
  if (footnote.position && below.position) footnote.position.end = below.position.end
}

function lineBreak(): PhrasingContent {
  return { type: 'break' }
}

/** Indented lines that go on from the text above them are text too, not code. */
function readLines({ value }: Code): PhrasingContent[] {
  return value.split('\n').flatMap((indented, index) => {
    const line = indented.trim()
    const [block] = parseMarkdown(line).children
    const content: PhrasingContent[] =
      block?.type === 'paragraph' ? block.children : [{ type: 'text', value: line }]
    return index === 0 ? content : [lineBreak(), ...content]
  })
}

function readQuotation(quotation: Blockquote, source: string): Blockquote {
  const blocks = readBlocks(quotation.children, source)
  const [first, last] = [blocks[0], blocks.at(-1)]
  const end = lastLine(quotation)
  const above = emptyParagraphs(
    undefined,
    first,
    (first ? firstLine(first) : end) - firstLine(quotation),
  )
  const below = last ? emptyParagraphs(last, undefined, end - lastLine(last)) : []
  return { ...quotation, children: [...above, ...blocks, ...below] }
}

/** The writer puts an empty line only between lists, and a list holds tasks only or none. */
function readLists(list: List, source: string): List[] {
  const lists: List[] = []
  const isApart = list.children.every(
    (item, index, items) => index === 0 || gapBetween(items[index - 1]!, item) === 2,
  )
  for (const [index, parsed] of list.children.entries()) {
    const item = readItem(parsed, !list.ordered, source)
    const current = lists.at(-1)
    const sameKind = (current?.children[0]?.checked == null) === (item.checked == null)
    const previous = list.children[index - 1]
    const isNext = previous && goesOn(previous, parsed, source)
    const gap = current && sameKind && isNext ? gapBetween(current, item) : Infinity
    // Others write all items apart. Where these count on, they are one list.
    const countsOn = writtenNumber(item, source) === writtenNumber(previous ?? item, source) + 1
    if (current && gap <= (isApart && countsOn ? 2 : 1)) {
      current.children.push(item)
    } else {
      const start = writtenNumber(item, source)
      lists.push({ ...list, start, children: [item], position: item.position })
    }
  }
  return lists
}

function readItem(item: ListItem, mayBeTask: boolean, source: string): ListItem {
  const children = readBlocks(item.children, source)
  const [first] = children
  if (first?.type !== 'paragraph' || firstLine(first) > firstLine(item)) {
    const bare = { ...emptyParagraph(), position: item.position && atStart(item.position) }
    return { ...item, children: [bare, ...children] }
  }
  const [lead] = first.children
  const box = /^\[([ xX])\](\s|$)/.exec(source.slice(startOf(first), startOf(first) + 4))
  if (!mayBeTask || !box || lead?.type !== 'text') return { ...item, children }
  lead.value = lead.value.slice('[ ]'.length).trimStart()
  return { ...item, checked: box[1] !== ' ', children }
}

function atStart({ start }: NonNullable<Nodes['position']>) {
  return { start, end: start }
}
