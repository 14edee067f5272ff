import type { ListItem, Nodes, Paragraph, PhrasingContent, Root, RootContent } from 'mdast'
import { emptyParagraph, isEmptyParagraph } from '../joining'
import { splitLines } from '../splitLines'
import { cleanPhrasing } from './cleanPhrasing'
import { isVerbatim } from './serializeMarkdown'

/**
 * Brings the tree into the shape that its Markdown is read back as. Whatever the text cannot
 * tell apart is made alike here, so that a second save changes nothing.
 */
export function cleanTree(root: Root): Root {
  return { type: 'root', children: withWholePieces(cleanContainer(root.children)) }
}

/** Undefined for more than words. */
function wordsOf(block: RootContent): string | undefined {
  if (block.type !== 'paragraph') return undefined
  const words = block.children.filter((child) => child.type === 'text')
  const isPlain = words.length === block.children.length
  return isPlain ? words.map(({ value }) => value).join('') : undefined
}

/** What ends a comment or lines of LaTeX that begin with `line`. */
function closingOf(line: string): string | undefined {
  if (line.startsWith('<!--')) return '-->'
  const [, name] = /^\\begin(\{[a-z]+\*?\})/i.exec(line) ?? []
  return name && `\\end${name}`
}

/** Over several lines, they are one piece: others would show the lines of one that is escaped. */
function withWholePieces(blocks: RootContent[]): RootContent[] {
  const whole: RootContent[] = []
  let start = -1
  let closing: string | undefined
  for (const block of blocks) {
    const line = wordsOf(block)
    if (start < 0) {
      closing = closingOf(line ?? '')
      if (closing && !line?.includes(closing)) start = whole.length
    }
    whole.push(block)
    if (start < 0 || (line !== undefined && !line.includes(closing!))) continue
    if (line?.indexOf(closing!) === (line?.length ?? 0) - closing!.length) {
      const value = whole.slice(start).map(wordsOf).join('\n')
      if (isVerbatim(value))
        whole.splice(start, Infinity, { type: 'paragraph', children: [{ type: 'text', value }] })
    }
    start = -1
  }
  return whole
}

function cleanBlocks<Block extends RootContent>(blocks: Block[]): (Block | Paragraph)[] {
  return blocks.flatMap((block): (Block | Paragraph)[] => {
    switch (block.type) {
      case 'paragraph':
        return splitLines(block.children).map((line) => ({
          type: 'paragraph',
          children: cleanPhrasing(line),
        }))
      case 'heading':
        return [{ ...block, children: onOneLine(block.children) }]
      case 'tableCell':
        return [{ ...block, children: withBreakTags(block.children) }]
      case 'blockquote':
      case 'table':
      case 'tableRow':
        return [{ ...block, children: cleanBlocks<RootContent>(block.children) }]
      case 'list':
        return [{ ...block, children: block.children.map(cleanItem) }]
      default:
        return [block]
    }
  })
}

function hasContent(line: PhrasingContent[]): boolean {
  return cleanPhrasing(line).length > 0
}

function onOneLine(nodes: PhrasingContent[]): PhrasingContent[] {
  return splitLines(nodes)
    .filter(hasContent)
    .flatMap((line, index) => (index === 0 ? line : [{ type: 'text', value: ' ' }, ...line]))
}

/** A line's end would end the row. */
function withBreakTags(nodes: PhrasingContent[]): PhrasingContent[] {
  const lines = splitLines(nodes)
  const shown = lines.slice(lines.findIndex(hasContent), lines.findLastIndex(hasContent) + 1)
  return shown.flatMap((line, index) =>
    index === 0 ? line : [{ type: 'html', value: '<br>' }, ...line],
  )
}

function cleanItem(item: ListItem): ListItem {
  const children = cleanContainer(item.children)
  if (children[0]?.type !== 'paragraph') children.unshift(emptyParagraph())
  // An item that begins with two empty lines would end there.
  while (isEmptyParagraph(children[0]) && isEmptyParagraph(children[1])) children.shift()
  return { ...item, children }
}

const isLine = (block: Nodes | undefined) => block?.type === 'paragraph' && !isEmptyParagraph(block)

/** Footnotes go last. Empty paragraphs at the end go first, or each save would add one. */
function cleanContainer<Block extends RootContent>(blocks: Block[]): (Block | Paragraph)[] {
  const footnotes: Block[] = []
  const rest: (Block | Paragraph)[] = []
  let isBelowFootnote = false
  for (const block of withoutEmptyEnd(blocks)) {
    const isFootnote = block.type === 'footnotex'
    if (isFootnote) {
      if (splitLines(block.children).some(hasContent)) footnotes.push(block)
    } else {
      // Other programs would make one paragraph of two that only the footnote kept apart.
      if (isBelowFootnote && isLine(rest.at(-1)) && isLine(block)) rest.push(emptyParagraph())
      rest.push(block)
    }
    isBelowFootnote = isFootnote
  }
  return withoutEmptyEnd([...cleanBlocks(rest), ...footnotes])
}

function withoutEmptyEnd<Block extends RootContent>(blocks: Block[]): Block[] {
  return blocks.slice(0, blocks.findLastIndex((block) => !isEmptyParagraph(block)) + 1)
}
