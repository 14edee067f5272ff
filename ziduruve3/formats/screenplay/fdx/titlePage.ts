/*
 * Converts a title page between FDX paragraphs and keyed values, in both directions. Reading gives
 * each paragraph that has text a numbered key and a placement, which records its alignment and the
 * empty paragraphs around it. Writing divides the entries by that placement: those without one go
 * through a fixed layout that comes first, and those with one are put back as they stood.
 */
import {
  TitlePageValueNode,
  type TitlePage,
  type TitlePagePlacement,
  type TitlePageRun,
} from '../syntaxTree'
import { formatParagraph, processChildren } from './paragraphRuns'
import { childrenNamed, element, type XmlElement } from './xml'

/** FDX does not say what its title-page paragraphs are, so they get a running number. */
const UNNAMED_KEY = /^Metadata \d+$/

const hasText = (runs: TitlePageRun[]) => runs.some((run) => run.value !== '')

export function preprocessTitlePage(titlePage: XmlElement | undefined): TitlePage {
  const [content] = childrenNamed(titlePage, 'Content')
  const values: TitlePageValueNode[] = []
  // Alignments of the empty paragraphs met since the last one with text.
  let blanks: TitlePagePlacement['blanksAbove'] = []
  for (const paragraph of childrenNamed(content, 'Paragraph')) {
    const alignment = paragraph.attributes.Alignment
    const runs = processChildren(paragraph)
    if (hasText(runs)) {
      values.push(new TitlePageValueNode(runs, { alignment, blanksAbove: blanks, blanksBelow: [] }))
      // A fresh array, because the old one was handed to the value just made.
      blanks = []
    } else {
      blanks.push(alignment)
    }
  }
  // Blanks after the last text have no later value to carry them. For blank, A, blank, B, blank, A
  // gets one above, and B gets one above and one below.
  const last = values.at(-1)?.placement
  if (last) last.blanksBelow = blanks
  return Object.fromEntries(values.map((value, index) => [`Metadata ${index + 1}`, value]))
}

const blank = (Alignment?: string) => formatParagraph({ Alignment })
const blankLines = (length: number) => Array.from({ length }, () => blank())

function formatEntry(runs: TitlePageRun[], Alignment: string, spacedAbove = false): XmlElement[] {
  if (!hasText(runs)) return []
  const entry = [formatParagraph({ Alignment }, runs), blank(Alignment)]
  return spacedAbove ? [blank(Alignment), ...entry] : entry
}

function formatInPlace({ children, placement }: TitlePageValueNode): XmlElement[] {
  if (!placement) return []
  return [
    ...placement.blanksAbove.map(blank),
    formatParagraph({ Alignment: placement.alignment }, children),
    ...placement.blanksBelow.map(blank),
  ]
}

function formatStandardLayout(titlePage: TitlePage): XmlElement[] {
  const entries = Object.entries(titlePage).filter(([, value]) => !value.placement)
  // Runs come in title-page order, and those of several keys join into one paragraph.
  const group = (...keys: string[]) =>
    entries.flatMap(([key, value]) => (keys.includes(key) ? value.children : []))
  const centre = [
    formatEntry(group('Title'), 'Center'),
    formatEntry(group('Credit'), 'Center', true),
    formatEntry(group('Author', 'Authors'), 'Center'),
    formatEntry(group('Source'), 'Center', true),
    ...entries
      .filter(([key]) => UNNAMED_KEY.test(key))
      .map(([, value]) => formatEntry(value.children, 'Center')),
  ].flat()
  const bottom = ['Draft date', 'Contact'].flatMap((key) => formatEntry(group(key), 'Left'))
  // Without this, an empty layout would still produce thirteen blank paragraphs.
  if (centre.length + bottom.length === 0) return []
  return [...blankLines(3), ...centre, ...blankLines(10), ...bottom]
}

export function formatTitlePage(titlePage: TitlePage): XmlElement {
  const paragraphs = [
    ...formatStandardLayout(titlePage),
    ...Object.values(titlePage).flatMap(formatInPlace),
  ]
  return element('TitlePage', {}, [element('Content', {}, paragraphs)])
}
