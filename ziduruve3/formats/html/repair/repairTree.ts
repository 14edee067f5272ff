import type { Element, ElementContent, Properties, Root } from 'hast'
import { adoptFormulas } from '../formulas'
import { linkPlayers } from '../players'
import { showHeldFormulas } from '../sources'
import { adoptTaskLists, dropLeadingBlank, isTickBox } from '../taskLists'
import { presentTaskItem, presentTaskList } from '../taskLists'
import { attribute, classesOf, element, isBlank, isTag, rewriteElements, text } from '../tree'
import { pictureStyle } from '../vocabulary'
import { endsCopy, holdsBlock, isPageBreak, isUnseen, standsAlone } from './blockLevel'
import { codeParts } from './codeBlocks'
import { emojiOf } from './emojiPictures'
import { asOneParagraph, breakStyledLines, KEEPS_LINE_FEEDS, showsSomething } from './lines'
import { isLong, partLongBlocks } from './longBlocks'
import { adoptOfficeLists } from './officeLists'
import { fitGrid } from './tableGrid'

/**
 * Brings markup from anywhere into the shapes of the editor's schema, which would drop what it has
 * no place for, or tear apart what surrounds it. What the editor wrote itself stays as it is.
 */
export function repairTree(tree: Root, showsSources: boolean): void {
  dropReachedBlock(tree)
  linkPlayers(tree, 0)
  adoptFormulas(tree)
  if (showsSources) showHeldFormulas(tree)
  separateItems(tree)
  rewriteElements(tree, cleanAttributes)
  breakStyledLines(tree)
  adoptOfficeLists(tree)
  adoptTaskLists(tree)
  const children = tree.children as ElementContent[]
  if (children.some(isOrHoldsBlock) || isLong(children)) tree.children = blocksOf(children)
  partLongBlocks(tree)
}

/** A triple click reaches the start of the next block, and the browser copies that, too, with nothing in it. */
function dropReachedBlock(tree: Root): void {
  let nodes = tree.children as ElementContent[]
  let end = nodes.findLastIndex(endsCopy)
  while (end > 0) {
    const last = nodes.slice(0, end).findLastIndex((node) => !isUnseen(node))
    const block = nodes[last]
    if (block?.type !== 'element') return
    if (isTag(block, 'ul', 'ol', 'pre')) {
      if (last > 0 && !showsSomething(block)) nodes.splice(last, 1)
      return
    }
    nodes = block.children
    end = nodes.length
  }
}

/** The line whose start was reached, as the editor itself copies it. What is pasted then stays a line of its own. */
export function addReachedLine(tree: Root): void {
  dropReachedBlock(tree)
  const nodes = tree.children as ElementContent[]
  const end = nodes.findLast((node) => !isBlank(node) && node.type !== 'comment')
  const last = nodes.findLast((node) => !isUnseen(node))
  if (!end || !endsCopy(end) || !last) return
  if (isTag(last, 'ul', 'ol')) last.children.push(element('li'))
  else tree.children.push(element('p'))
}

function quoted(quote: Element): ElementContent[] {
  const [start] = quote.children
  const hasMarks = start?.type === 'text' && /^\s*["“„«»「『]/.test(start.value)
  return hasMarks ? quote.children : [text('“'), ...quote.children, text('”')]
}

/** Readings stand above their words, but in the editor behind them. */
function bracketReadings({ children }: Element): void {
  if (children.some((child) => isTag(child, 'rp'))) return
  for (const child of children) {
    if (isTag(child, 'rt')) child.children = [text('('), ...child.children, text(')')]
  }
}

function cleanAttributes(node: Element): void {
  const { properties } = node
  properties.id = undefined
  // A named element shadows a property of the page in which the editor reads it.
  if (!isTag(node, 'div', 'span') || !properties.dataType) properties.name = undefined
  if (isTag(node, 'img')) properties.style = pictureStyle(properties.style)
  // The editor takes no picture whose data lie in the text.
  const emoji = /^(?!data:)./i.test(attribute(node, 'src')) ? undefined : emojiOf(node)
  if (emoji) Object.assign(node, element('span', {}, [text(emoji)]))
  // The editor skips it with all that it holds: left open, that is the rest of the text.
  if (isTag(node, 'object')) Object.assign(node, element('span', {}, node.children))
  // Browsers draw its quotation marks, unless the page has its own.
  if (isTag(node, 'q')) Object.assign(node, element('span', properties, quoted(node)))
  if (isTag(node, 'ruby')) bracketReadings(node)
  // Mozilla's plain mails are no code, although their lines are kept as there.
  if (isTag(node, 'pre') && classesOf(node).some((name) => name.startsWith('moz-'))) {
    Object.assign(node, element('div', { style: 'white-space: pre-wrap' }, node.children))
  }
  // Apple's programs keep the width of a tab only by their style sheet.
  if (classesOf(node).includes('Apple-tab-span')) properties.style = 'white-space: pre'
  if (isTag(node, 'font') && properties.color) {
    properties.style = `color: ${attribute(node, 'color')}; ${attribute(node, 'style')}`
  }
  if (properties.style) {
    properties.style = attribute(node, 'style').replace(PLAIN_BACKGROUND, 'background-color:')
  }
  const colors = isTag(node, ...COLORED) && attribute(node, 'style').match(COLORS)?.join(';')
  if (colors) {
    properties.style = attribute(node, 'style').replace(COLORS, '') || undefined
    node.children = [element('span', { style: colors }, node.children)]
  }
  const style = attribute(node, 'style')
  if (STANDS_ON_LINES.test(style) && isTag(node, ...INLINE_TAGS)) {
    const ownStyle = style.replace(STANDS_ON_LINES, '') || undefined
    const inline = { ...node, properties: { ...properties, style: ownStyle } }
    Object.assign(node, element('div', {}, showsSomething(inline) ? [inline] : []))
  }
}

/** The editor knows colours only of `span` and `mark`. */
const COLORED = ['b', 'em', 'font', 'i', 's', 'strong', 'u']
const COLORS = /(?<=^|;)\s*(?:background-)?color\s*:[^;]+/gi

/** A background that is only a colour. The editor knows it by its longer name. */
const PLAIN_BACKGROUND =
  /(?<=^|;)\s*background\s*:(?=\s*(?!none|inherit|initial|unset|transparent)(?:#\w+|[a-z]+|(?:rgb|hsl)a?\([^;)]*\))\s*(?:;|$))/gi

/** So pages write lines that are no blocks by their tags. */
const STANDS_ON_LINES =
  /(?:^|;)\s*display\s*:\s*(?:block|flex|flow-root|grid|list-item|table)\b[^;]*/i

const INLINE_TAGS = 'a abbr b cite em font i label mark small span strong time u'.split(' ')

const LAYS_OUT_ITEMS = /(?:^|;)\s*display\s*:\s*(?:inline-)?(?:flex|grid)\b/i

/** Words that only the layout of their page keeps apart would run together. Code has its own blanks. */
function separateItems(parent: Root | Element): void {
  for (const node of parent.children) {
    if (node.type !== 'element' || isTag(node, 'pre', 'code')) continue
    const style = attribute(node, 'style')
    if (KEEPS_LINE_FEEDS.test(style)) continue
    if (LAYS_OUT_ITEMS.test(style)) {
      node.children = node.children.flatMap((item, index, items) => {
        const next = items[index + 1]
        const isBesideItem = item.type === 'element' || next?.type === 'element'
        const touchesNext = isBesideItem && showsSomething(item) && next && showsSomething(next)
        return touchesNext ? [item, text(' ')] : [item]
      })
    }
    separateItems(node)
  }
}

function isOrHoldsBlock(node: ElementContent): boolean {
  return standsAlone(node) || (node.type === 'element' && holdsBlock(node))
}

const withChildren = (node: Element, children: ElementContent[]): Element => ({
  ...node,
  properties: { ...node.properties },
  children,
})

/** The inline elements that are open around a block go inside it. */
const within =
  (marks: Element[]) =>
  (node: ElementContent): ElementContent =>
    isBlank(node) || isTag(node, 'br')
      ? node
      : marks.reduceRight((inner, mark) => withChildren(mark, [inner]), node)

/** Markup that leaves its elements open repeats them at each level. */
function withMark(marks: Element[], mark: Element): Element[] {
  const look = ({ tagName, properties }: Element) => tagName + JSON.stringify(properties)
  return marks.some((other) => look(other) === look(mark)) ? marks : [...marks, mark]
}

/** A line that begins with a box to tick. */
function taskItem({ properties }: Element, line: ElementContent[]): Element {
  dropLeadingBlank(line)
  const item = element('li', { dataChecked: String(Boolean(properties.checked)) }, line)
  presentTaskItem(item, false)
  return item
}

/** Flow content as blocks: each line that stands in none becomes a paragraph. */
function blocksOf(nodes: ElementContent[], marks: Element[] = []): Element[] {
  const blocks: Element[] = []
  let line: ElementContent[] = []
  /** The box that began the line. */
  let box: Element | undefined
  let tasks: Element | undefined

  const endLine = () => {
    const last = line.findLastIndex((node) => !isBlank(node))
    // The break that ends a line is not seen, but one alone is an empty line.
    if (isTag(line[last], 'br')) line.length = last
    if (box) {
      if (!tasks || tasks !== blocks.at(-1)) {
        tasks = element('ul', { dataType: 'taskList' })
        blocks.push(tasks)
      }
      tasks.children.push(taskItem(box, line))
    } else if (last >= 0) {
      blocks.push(element('p', {}, line))
    }
    line = []
    box = undefined
  }

  for (const piece of piecesOf(nodes, marks)) {
    if (piece === LINE_END) {
      endLine()
    } else if (isTickBox(piece)) {
      endLine()
      box = piece
    } else if (piece.type === 'element' && standsAlone(piece)) {
      endLine()
      blocks.push(piece)
    } else {
      line.push(piece)
    }
  }
  endLine()
  return blocks
}

const LINE_END = Symbol('line end')

function* piecesOf(
  nodes: ElementContent[],
  marks: Element[],
): Generator<ElementContent | typeof LINE_END> {
  for (const node of nodes) {
    if (isUnseen(node) && !isBlank(node)) continue
    if (node.type !== 'element' || !isOrHoldsBlock(node)) {
      yield within(marks)(node)
    } else if (!standsAlone(node)) {
      yield* piecesOf(node.children, withMark(marks, node))
    } else {
      const blocks = knownBlocks(node, marks)
      if (blocks?.length) {
        yield* blocks
      } else {
        yield LINE_END
        // A known block without content was searched already: twice at each level would never end.
        if (!blocks) yield* piecesOf(node.children, marks)
        yield LINE_END
      }
    }
  }
}

/** Undefined for an element that only groups others. */
function knownBlocks(node: Element, marks: Element[]): Element[] | undefined {
  switch (node.tagName) {
    case 'p':
    case 'h1':
    case 'h2':
    case 'h3':
    case 'h4':
    case 'h5':
    case 'h6':
      return textBlocks(node, marks)
    case 'blockquote':
      return quotations(node, marks)
    case 'ul':
    case 'ol':
      return lists(node, marks)
    case 'li':
      return [listItem(node, marks)]
    case 'table':
      return isPageLayout(node) ? undefined : tables(node, marks)
    case 'pre':
      return codeParts(node)
    case 'hr':
    case 'input':
      return [node]
    case 'div':
      if (isPageBreak(node)) {
        const pageBreak = element('div', { ...node.properties, className: ['pageBreak'] })
        return [...blocksOf(node.children, marks), pageBreak]
      }
      if (node.properties.dataType === 'block-tex') return [node]
      if (node.properties.dataType === 'footnote') {
        return [withChildren(node, [asOneParagraph(blocksOf(node.children, marks))])]
      }
  }
  return undefined
}

function textBlocks(node: Element, marks: Element[]): Element[] {
  if (!holdsBlock(node)) return [withChildren(node, node.children.map(within(marks)))]
  return blocksOf(node.children, marks).map((block) =>
    isTag(block, 'p') ? withChildren(node, block.children) : block,
  )
}

/** A quotation holds only paragraphs and quotations. It is closed before any other block. */
function quotations(quotation: Element, marks: Element[]): Element[] {
  const parts: Element[] = []
  let open: Element | undefined
  for (const block of blocksOf(quotation.children, marks)) {
    if (!isTag(block, 'p', 'blockquote')) {
      parts.push(block)
      open = undefined
    } else if (open) {
      open.children.push(block)
    } else {
      open = withChildren(quotation, [block])
      parts.push(open)
    }
  }
  return parts.length > 1 ? parts.filter(showsSomething) : parts
}

/** The list, with everything in it in its items; before it a nested list that no item precedes. */
function lists(list: Element, marks: Element[]): Element[] {
  const before: Element[] = []
  const items: Element[] = []
  let strays: ElementContent[] = []

  const settleStrays = () => {
    if (strays.some(showsSomething)) items.push(listItem(element('li', {}, strays), []))
    strays = []
  }
  const take = (nodes: ElementContent[], marks: Element[]) => {
    for (const node of nodes) {
      if (isTag(node, 'li')) {
        settleStrays()
        items.push(listItem(node, marks))
      } else if (isTag(node, 'ul', 'ol')) {
        settleStrays()
        const owner = items.at(-1)?.children ?? before
        owner.push(...lists(node, marks))
      } else if (node.type === 'element' && holdsItem(node)) {
        take(node.children, standsAlone(node) ? marks : withMark(marks, node))
      } else {
        strays.push(within(marks)(node))
      }
    }
  }
  take(list.children, marks)
  settleStrays()
  if (items.length === 0) return before

  const isTaskList = classesOf(list).includes('task') || list.properties.dataType === 'taskList'
  if (isTag(list, 'ol') && !isTaskList) return [...before, ...numberedLists(list, items)]
  const repaired = withChildren(list, items)
  if (isTaskList) presentTaskList(repaired, false)
  return [...before, repaired]
}

function numberIn(value: Properties[string], otherwise: number): number {
  const number = Number.parseInt(String(value), 10)
  return Number.isNaN(number) ? otherwise : number
}

/** The editor counts on from the first item, so each that brings another number begins a list. */
function numberedLists(list: Element, items: Element[]): Element[] {
  const lists: Element[] = []
  let next = numberIn(list.properties.start, numberIn(items[0]?.properties.value, 1))
  for (const item of items) {
    const number = numberIn(item.properties.value, next)
    const current = number === next ? lists.at(-1) : undefined
    if (current) {
      current.children.push(item)
    } else {
      const start = number === 1 ? undefined : number
      lists.push(element('ol', { ...list.properties, start }, [item]))
    }
    next = number + 1
  }
  return lists
}

function holdsItem({ children }: Element): boolean {
  return children.some(
    (child) => isTag(child, 'li') || (child.type === 'element' && holdsItem(child)),
  )
}

/** An item begins with a paragraph. */
function listItem(item: Element, marks: Element[]): Element {
  const isTaskItem = item.properties.dataType === 'taskItem'
  const content = isTaskItem ? item.children.filter((it) => !isTag(it, 'label')) : item.children
  const firstBlock = content.findIndex(isOrHoldsBlock)
  // Stored items have no element around their first paragraph.
  const opening = firstBlock < 0 ? content : content.slice(0, firstBlock)
  const blocks = firstBlock < 0 ? [] : blocksOf(content.slice(firstBlock), marks)
  if (!opening.every(isUnseen) || !isTag(blocks[0], 'p')) {
    blocks.unshift(element('p', {}, opening.map(within(marks))))
  }
  return withChildren(item, blocks)
}

const holdsTable = ({ children }: Element): boolean =>
  children.some((child) => isTag(child, 'table') || (child.type === 'element' && holdsTable(child)))

const partsOf = (parent: Element, ...tagNames: string[]) =>
  parent.children.filter((child) => isTag(child, ...tagNames)) as Element[]

const sectionsOf = (table: Element) =>
  partsOf(table, 'thead', 'tbody', 'tfoot').map((section) => partsOf(section, 'tr'))

const cellsOf = (row: Element) => partsOf(row, 'th', 'td')

const DRAWS_LINES = /(?:^|;)\s*border[\w-]*\s*:(?!\s*0)[^;]*\b(?:solid|dashed|dotted|double)\b/i

/** Headings or lines show that it is one, and most of its cells hold words. */
function isGrid(table: Element): boolean {
  const rows = sectionsOf(table).flat().map(cellsOf)
  const cells = rows.flat()
  const isDrawn =
    Number.parseInt(attribute(table, 'border'), 10) > 0 ||
    cells.some((cell) => isTag(cell, 'th') || DRAWS_LINES.test(attribute(cell, 'style')))
  return (
    isDrawn &&
    rows.filter((row) => row.length > 1).length > 1 &&
    cells.filter(holdsTable).length * 2 < cells.filter(showsSomething).length
  )
}

/** Mails lie in tables around tables. Their cells are no cells to their readers. */
const isPageLayout = (table: Element) => holdsTable(table) && !isGrid(table)

function tables(table: Element, marks: Element[]): Element[] {
  const cell = (cell: Element) =>
    withChildren(cell, [asOneParagraph(blocksOf(cell.children, marks))])
  const row = (row: Element) => withChildren(row, cellsOf(row).map(cell))

  const captions = partsOf(table, 'caption').flatMap(({ children }) => blocksOf(children, marks))
  const rows = fitGrid(sectionsOf(table).map((section) => section.map(row)))
  if (rows.length === 0) return captions
  return [...captions, withChildren(table, [element('tbody', {}, rows)])]
}
