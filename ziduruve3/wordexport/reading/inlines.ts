import { allowedAttributeValue } from '@shared/html/sanitizer'
import type { Element, RootContent } from 'hast'
import { attribute } from '../../formats/html/tree'
import type { Inline, TextProperties } from '../model'
import { hexColor } from './colors'
import { countIn, isIgnored, isPageBreak, standsOnItsOwnLine, styleOf } from './elements'

/** What a node inherits from the elements around it. */
export interface Surroundings {
  properties: TextProperties
  /** Line ends in the text are line breaks rather than blanks. */
  preformatted: boolean
  inTable: boolean
  dir: string
}

/** A "gap" is a blank and an "edge" a line break, but only with something on both sides. */
type Piece = Inline | 'gap' | 'edge'

const LINE_BREAK: Inline = { kind: 'break', type: 'br' }

const PROPERTIES_OF_TAGS = new Map<string, TextProperties>([
  ['b', { bold: true }],
  ['strong', { bold: true }],
  ['i', { italic: true }],
  ['em', { italic: true }],
  ['u', { underline: true }],
  ['strike', { strike: true }],
  ['del', { strike: true }],
  ['s', { strike: true }],
  ['sup', { position: 'superscript' }],
  ['sub', { position: 'subscript' }],
  ['code', { code: true }],
  ['mark', { backgroundColor: '#ffff00' }],
])

/** Notes from elsewhere may hold every look as a style, of any element. */
function ownProperties(element: Element, around: TextProperties): TextProperties {
  const isReference = attribute(element, 'dataType') === 'reference'
  const tagName = isReference ? 'sup' : element.tagName
  const inherited = { ...around, ...PROPERTIES_OF_TAGS.get(tagName) }
  const decoration = styleOf(element, 'text-decoration-line') || styleOf(element, 'text-decoration')
  const weight = styleOf(element, 'font-weight')
  const slant = styleOf(element, 'font-style')
  // The pale words of a dark block would not be seen on paper.
  const colorIn = (value: string) => (standsOnItsOwnLine(element) ? undefined : hexColor(value))
  const color = styleOf(element, 'color') || attribute(element, 'color').toLowerCase()
  return {
    ...inherited,
    bold: weight ? /^(?:bold|[6-9]00)/.test(weight) : inherited.bold,
    italic: slant ? /^(?:italic|oblique)/.test(slant) : inherited.italic,
    strike: decoration ? decoration.includes('line-through') : inherited.strike,
    color: colorIn(color) ?? inherited.color,
    backgroundColor: colorIn(styleOf(element, 'background-color')) ?? inherited.backgroundColor,
    underline: decoration ? decoration.includes('underline') : inherited.underline,
    link: linkOf(element) ?? inherited.link,
  }
}

function linkOf(element: Element): string | undefined {
  if (element.tagName !== 'a') return undefined
  const link = allowedAttributeValue('href', attribute(element, 'href'))
  return link && !link.startsWith('#') ? link : undefined
}

/** The surroundings of the element's children. */
export function within(element: Element, around: Surroundings): Surroundings {
  return {
    properties: ownProperties(element, around.properties),
    preformatted: around.preformatted || element.tagName === 'pre',
    inTable: around.inTable || element.tagName === 'table',
    dir: attribute(element, 'dir').toLowerCase() || around.dir,
  }
}

function textPieces(value: string, { properties, preformatted }: Surroundings): Piece[] {
  const lines = value.split(/\r\n|[\r\n]/)
  return lines.flatMap((line, index): Piece[] => {
    const text = index > 0 && !preformatted ? line.replace(/^[ \t]+/, '') : line
    const lineEnd: Piece[] = index === 0 ? [] : [preformatted ? LINE_BREAK : 'gap']
    return text ? [...lineEnd, { kind: 'text', text, properties }] : lineEnd
  })
}

function elementPieces(element: Element, around: Surroundings): Piece[] {
  if (isPageBreak(element)) return [{ kind: 'break', type: 'page' }]
  switch (element.tagName) {
    case 'br':
      return [LINE_BREAK]
    case 'input':
      return textPieces(element.properties.checked ? '☑' : '☐', around)
    case 'img': {
      const src = attribute(element, 'dataSrc') || attribute(element, 'src')
      return [{ kind: 'image', src, w: countIn(element, 'width'), h: countIn(element, 'height') }]
    }
  }
  const content = piecesOf(element.children, within(element, around))
  return standsOnItsOwnLine(element) ? ['edge', ...content, 'edge'] : content
}

function piecesOf(nodes: RootContent[], around: Surroundings): Piece[] {
  return nodes.flatMap((node) => {
    if (node.type === 'text') return textPieces(node.value, around)
    return node.type === 'element' && !isIgnored(node) ? elementPieces(node, around) : []
  })
}

/** The content of one paragraph. Blocks inside it keep their text, each on a line of its own. */
export function convertInlineNodes(nodes: RootContent[], around: Surroundings): Inline[] {
  const inlines: Inline[] = []
  let pending: 'gap' | 'edge' | undefined
  for (const piece of piecesOf(nodes, around)) {
    if (typeof piece === 'string') {
      if (pending !== 'edge') pending = piece
      continue
    }
    if (pending === 'edge' && piece.kind === 'text' && /^[ \t]*$/.test(piece.text)) continue
    const previous = inlines.at(-1)
    if (pending && previous && previous.kind !== 'break') {
      if (pending === 'edge') inlines.push(LINE_BREAK)
      else inlines.push({ kind: 'text', text: ' ', properties: around.properties })
    }
    pending = undefined
    inlines.push(piece)
  }
  // As in a browser, a break at the very end opens no further line.
  return inlines.at(-1) === LINE_BREAK ? inlines.slice(0, -1) : inlines
}
