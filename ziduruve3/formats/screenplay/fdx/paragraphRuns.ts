/*
 * Translates between the runs of a paragraph and FDX's `Text` and `ScriptNote` elements, in both
 * directions. Emphasis travels as style names joined by "+", and both directions use the same
 * table of names.
 */
import { EMPHASES } from '../runs'
import { NoteNode, TextNode, type Emphasis, type InlineNode } from '../syntaxTree'
import type { TitlePageRun } from '../syntaxTree'
import { childrenNamed, element, isElement, ownText, type XmlElement } from './xml'

const STYLE_NAMES = { isBold: 'Bold', isItalic: 'Italic', isUnderline: 'Underline' }

function readNote(note: XmlElement): NoteNode {
  // Each paragraph of a note becomes one line of its text.
  const lines = childrenNamed(note, 'Paragraph').map((paragraph) =>
    childrenNamed(paragraph, 'Text').map(ownText).join(''),
  )
  return new NoteNode(lines.join('\n'))
}

function readText(text: XmlElement): TextNode {
  // Names outside the table, such as "AllCaps", are ignored, and a missing style means no
  // emphasis.
  const styles = text.attributes.Style?.split('+') ?? []
  const flags = EMPHASES.map((flag) => [flag, styles.includes(STYLE_NAMES[flag])] as const)
  return new TextNode(ownText(text), Object.fromEntries(flags))
}

export function processChildren(paragraph: XmlElement): InlineNode[] {
  // Other children, such as a dual dialogue, yield no runs here.
  return paragraph.children.flatMap((child): InlineNode[] => {
    if (isElement(child, 'ScriptNote')) return [readNote(child)]
    return isElement(child, 'Text') ? [readText(child)] : []
  })
}

export type StyleOrder = readonly (keyof Emphasis)[]

export function formatRun(run: TitlePageRun, order: StyleOrder = EMPHASES): XmlElement {
  switch (run.type) {
    case 'titlePageLineBreak':
      return element('Text', {}, ['\n'])
    case 'note':
      return element('ScriptNote', {}, [formatParagraph({}, [new TextNode(run.value)])])
    case 'text': {
      // The order decides the name: a bold italic run gives "Italic+Bold" when italic comes first.
      // Without emphasis the attribute is left out.
      const styles = order.filter((flag) => run[flag]).map((flag) => STYLE_NAMES[flag])
      return element('Text', { Style: styles.join('+') || undefined }, [run.value])
    }
  }
}

/** A paragraph always holds a `Text`, if only an empty one. */
export function formatParagraph(
  attributes: XmlElement['attributes'],
  runs: TitlePageRun[] = [],
  order?: StyleOrder,
): XmlElement {
  const children = runs.map((run) => formatRun(run, order))
  return element('Paragraph', attributes, children.length > 0 ? children : [element('Text')])
}
