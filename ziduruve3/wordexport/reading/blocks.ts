/*
 * Turns the HTML of a document into sections of paragraphs, list items, rules and tables. One
 * recursive walk does it: convertBlockNodes gathers loose text into paragraphs and hands each node
 * that holds blocks to convertBlock, which makes blocks of it or walks on into its children. Page
 * breaks come up through nested elements as markers in the flat result, and parseDocxSections
 * splits at them. What elements inherit travels down as Surroundings.
 */
import type { Element, RootContent } from 'hast'
import { attribute, element as tag, isBlank, isTag, parseHtml, text } from '../../formats/html/tree'
import type { Block, DocxMode, DocxParagraph, Section } from '../model'
import { isRightToLeft } from './direction'
import { isIgnored, isPageBreak, standsOnItsOwnLine, styleOf } from './elements'
import { convertInlineNodes, within, type Surroundings } from './inlines'
import { convertListNode } from './lists'
import { convertTableNode } from './tables'

type Part = Block | 'sectionEnd'

/** By `data-type`. In a screenplay, a table holds two speeches side by side. */
const SCREENPLAY_STYLES = new Map<string, [alone: string, inTable?: string]>([
  ['scene-heading', ['SCENEHEADING']],
  ['scene-heading-title', ['SCENEHEADING']],
  ['scene-heading-number', ['SCENEHEADING']],
  ['character', ['CHARACTER', 'Characterindualdialogue']],
  ['dialogue', ['Dialogue', 'Dialogueindualdialogue']],
  ['parenthetical', ['Parenthetical', 'Parentheticalindualdialogue']],
  ['transition', ['TRANSOUT']],
  ['metadata-title', ['Title']],
  ['metadata-credit', ['Author']],
  ['metadata-author', ['Author']],
  ['metadata-source', ['Author']],
  ['metadata-date', ['Address']],
  ['metadata-contact', ['Address']],
])

/**
 * A known `data-type` wins over centring. In a table, `character` gives Characterindualdialogue,
 * while `transition`, which has no second name, keeps TRANSOUT.
 */
function paragraphStyle(element: Element, { inTable }: Surroundings): string | undefined {
  const [alone, sideBySide = alone] = SCREENPLAY_STYLES.get(attribute(element, 'dataType')) ?? []
  const centred = styleOf(element, 'text-align') === 'center' ? 'Center' : undefined
  return (inTable ? sideBySide : alone) ?? centred
}

function paragraph(nodes: RootContent[], around: Surroundings, style?: string): DocxParagraph {
  const inlines = convertInlineNodes(nodes, around)
  return { kind: 'paragraph', style, rightToLeft: isRightToLeft(inlines, around.dir), inlines }
}

function sceneNumber(element: Element): RootContent[] {
  const number = attribute(element, 'dataSceneNo')
  return number ? [text('\t'), text(number)] : []
}

/** Its name tells which place in the text it belongs to. */
function footnote(element: Element, around: Surroundings): DocxParagraph {
  const name = tag('sup', {}, [text(attribute(element, 'name'))])
  // Taken out of their `p`, the words follow the name on its line; a whole `p` would put a line
  // break before them.
  const words = element.children.flatMap((child) => (isTag(child, 'p') ? child.children : [child]))
  return paragraph([name, text(' '), ...words], around)
}

function convertTable(table: Element, around: Surroundings): Block[] {
  // A section cannot end inside a cell, so these markers are dropped. `around` is already the
  // table's own, which gives paragraphs in cells their side-by-side styles.
  const readCell = (cell: Element) =>
    convertBlockNodes(cell.children, around).filter((part) => part !== 'sectionEnd')
  const captions = table.children.filter((child) => isTag(child, 'caption'))
  return [...captions.flatMap(readCell), ...convertTableNode(table, readCell)]
}

function convertBlock(element: Element, outside: Surroundings): Part[] {
  const { tagName, children } = element
  const around = within(element, outside)
  if (isPageBreak(element)) return ['sectionEnd']
  if (attribute(element, 'dataType') === 'footnote') return [footnote(element, around)]
  if (/^h[1-6]$/.test(tagName)) return [paragraph(children, around, `Heading${tagName[1]}`)]
  switch (tagName) {
    case 'p':
      return [
        paragraph([...children, ...sceneNumber(element)], around, paragraphStyle(element, around)),
      ]
    case 'blockquote':
      return [paragraph(children, around, 'Quote')]
    case 'pre':
      return [paragraph(children, around, 'HTMLPreformatted')]
    case 'hr':
      return [{ kind: 'rule' }]
    case 'ul':
    case 'ol':
      return convertListNode(element, 0, around)
    case 'table':
      return convertTable(element, around)
    default:
      // The style reaches only loose text directly inside: in a centred `div` with "Hi" and a `p`,
      // "Hi" gets Center and the `p` is judged by its own style.
      return convertBlockNodes(children, around, paragraphStyle(element, around))
  }
}

/**
 * Looks through inline elements too: a `p` inside a `span` would otherwise be flattened into the
 * paragraph around it.
 */
function holdsBlocks(node: RootContent): boolean {
  return node.type === 'element' && (standsOnItsOwnLine(node) || node.children.some(holdsBlocks))
}

/** Text and inline elements that lie between the blocks become paragraphs of `looseStyle`. */
function convertBlockNodes(
  nodes: RootContent[],
  around: Surroundings,
  looseStyle?: string,
): Part[] {
  const parts: Part[][] = []
  let loose: RootContent[] = []
  function endLooseRun() {
    // Also true of an empty run, so adjacent blocks get no paragraph between them.
    if (!loose.every(isBlank)) parts.push([paragraph(loose, around, looseStyle)])
    loose = []
  }

  for (const node of nodes) {
    // Does not end the run, so a comment between two words leaves them in one paragraph.
    if (isIgnored(node)) continue
    if (node.type === 'element' && holdsBlocks(node)) {
      endLooseRun()
      parts.push(convertBlock(node, around))
    } else {
      loose.push(node)
    }
  }
  endLooseRun()
  return parts.flat()
}

function isEmptyLine(block: Block): boolean {
  if (block.kind !== 'paragraph') return false
  return block.inlines.every((inline) =>
    inline.kind === 'text' ? !inline.text.trim() : inline.kind === 'break',
  )
}

/** Empty lines at the end of a full page would make a blank one. */
function withoutEmptyEnd(section: Section): Section {
  // For text and two empty lines the index is 0 and one block stays; with no content it is -1,
  // which leaves an empty section.
  return section.slice(0, section.findLastIndex((block) => !isEmptyLine(block)) + 1)
}

export function parseDocxSections(html: string, mode: DocxMode): Section[] {
  const around = { properties: {}, preformatted: mode === 'screenplay', inTable: false, dir: '' }
  // One section is open from the start, so there is a last one to push to. Two page breaks in a
  // row leave an empty section between them.
  const sections: Section[] = [[]]
  for (const part of convertBlockNodes(parseHtml(html).children, around)) {
    if (part === 'sectionEnd') sections.push([])
    else sections.at(-1)?.push(part)
  }
  return sections.map(withoutEmptyEnd)
}
