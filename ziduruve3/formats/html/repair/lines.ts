import type { Element, ElementContent, Root } from 'hast'
import { attribute, element, isBlank, isTag, text, textOf } from '../tree'
import { holdsBlock, isUnseen } from './blockLevel'

export function showsSomething(node: ElementContent): boolean {
  if (isUnseen(node)) return false
  if (node.type !== 'element') return true
  return (
    isTag(node, 'img', 'picture', 'hr') ||
    node.properties.dataType !== undefined ||
    node.children.some(showsSomething)
  )
}

/** As pages write blanks that must not collapse. Without them, pasted code loses its shape. */
const keepBlanks = (line: string) =>
  line
    .replaceAll('\t', '    ')
    .replace(/ {2,}/g, (blanks) => '\u{a0}'.repeat(blanks.length - 1) + ' ')

export const KEEPS_LINE_FEEDS =
  /(?:^|;)\s*white-space(?:-collapse)?\s*:\s*(?:pre(?:serve)?(-line|-breaks)?|break-spaces)/i

/**
 * Text whose style keeps its line feeds: other products write lines and whole messages so.
 * Code keeps its lines and blanks by itself, though browsers copy it with this style.
 */
export function breakStyledLines(parent: Root | Element): void {
  for (const node of parent.children) {
    if (node.type !== 'element' || isTag(node, 'pre')) continue
    const whiteSpace = KEEPS_LINE_FEEDS.exec(attribute(node, 'style'))
    if (whiteSpace) breakAtLineFeeds(node, !whiteSpace[1])
    breakStyledLines(node)
  }
}

function breakAtLineFeeds(parent: Element, keepsBlanks: boolean): void {
  const isLayout = holdsBlock(parent)
  parent.children = parent.children.flatMap((child): ElementContent[] => {
    if (child.type === 'text' && !(isLayout && isBlank(child))) {
      const lines = child.value.split(/\r?\n/)
      return lines
        .flatMap((line) => [element('br'), text(keepsBlanks ? keepBlanks(line) : line)])
        .slice(1)
    }
    const takesStyle =
      child.type === 'element' && !attribute(child, 'style').includes('white-space')
    if (takesStyle && !isTag(child, 'pre')) breakAtLineFeeds(child, keepsBlanks)
    return [child]
  })
}

/** Table cells and footnotes hold one paragraph: further blocks become lines of it. */
export function asOneParagraph(blocks: Element[]): Element {
  const [first] = blocks
  if (blocks.length === 1 && isTag(first, 'p')) return first
  const lines = blocks.flatMap(linesOf).filter((line) => line.some(showsSomething))
  return element('p', {}, lines.flatMap((line) => [element('br'), ...line]).slice(1))
}

function linesOf(block: Element): ElementContent[][] {
  switch (block.tagName) {
    case 'p':
    case 'h1':
    case 'h2':
    case 'h3':
    case 'h4':
    case 'h5':
    case 'h6':
      return [block.children]
    case 'pre':
      return textOf(block)
        .split('\n')
        .map((line) => [text(line)])
    case 'ul':
    case 'ol':
      return listLines(block)
    case 'div':
      if (block.properties.dataType !== 'block-tex') break
      return [[element('span', { ...block.properties, dataType: 'inline-tex' })]]
  }
  return block.children.flatMap((child) => (child.type === 'element' ? linesOf(child) : []))
}

/** Where no list has a place, the signs of its items stay as text. */
function listLines(list: Element): ElementContent[][] {
  const items = list.children.filter((child) => child.type === 'element')
  return items.flatMap((item, index) => {
    const [first = [], ...rest] = item.children.flatMap((child) =>
      child.type === 'element' ? linesOf(child) : [],
    )
    return [[text(`${signOf(item, list, index)} `), ...first], ...rest]
  })
}

function signOf({ properties }: Element, list: Element, index: number): string {
  if (properties.dataType === 'taskItem') return properties.dataChecked === 'true' ? '☑' : '☐'
  return isTag(list, 'ol') ? `${Number(list.properties.start ?? 1) + index}.` : '•'
}
