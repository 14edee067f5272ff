import type { Element, ElementContent } from 'hast'
import { attribute, isBlank, isTag } from '../../formats/html/tree'
import type { DocxList, DocxParagraph, ListItemParagraph, Numbering } from '../model'
import { isRightToLeft } from './direction'
import { countIn, isIgnored, styleOf } from './elements'
import { convertInlineNodes, within, type Surroundings } from './inlines'

/** Word has nine levels. */
const DEEPEST_LEVEL = 8

const isList = (node: ElementContent | undefined) => isTag(node, 'ul', 'ol')

/** Each list by itself, and the runs of other nodes around them. The first is such a run. */
function splitAtLists(nodes: ElementContent[]): ElementContent[][] {
  const parts: ElementContent[][] = [[]]
  for (const node of nodes) {
    if (isList(node)) parts.push([node], [])
    else parts.at(-1)?.push(node)
  }
  return parts
}

/** Brings the lists out of `div`s, in their place. */
function liftLists(nodes: ElementContent[]): ElementContent[] {
  return nodes.flatMap((node): ElementContent[] => {
    if (node.type === 'element' && isIgnored(node)) return []
    if (!isTag(node, 'div')) return [node]
    return splitAtLists(liftLists(node.children)).flatMap((part) =>
      isList(part[0]) ? part : [{ ...node, children: part }],
    )
  })
}

function listType(element: Element): DocxList['type'] {
  if (attribute(element, 'dataType') === 'taskList') return 'task'
  return element.tagName === 'ol' ? 'ordered' : 'unordered'
}

/** As the attribute `type` has it, and as a style. */
const NUMBERINGS: Record<string, Numbering> = {
  a: 'lowerLetter',
  A: 'upperLetter',
  i: 'lowerRoman',
  I: 'upperRoman',
  'lower-alpha': 'lowerLetter',
  'upper-alpha': 'upperLetter',
  'lower-roman': 'lowerRoman',
  'upper-roman': 'upperRoman',
}

export function convertListNode(
  element: Element,
  indentLevel: number,
  around: Surroundings,
): (ListItemParagraph | DocxParagraph)[] {
  const list: DocxList = {
    type: listType(element),
    indentLevel,
    start: countIn(element, 'start') || 1,
    numbering:
      NUMBERINGS[styleOf(element, 'list-style-type') || attribute(element, 'type')] ?? 'decimal',
  }
  const deeperLevel = Math.min(indentLevel + 1, DEEPEST_LEVEL)
  // A task's bullet stands for the check box in its label.
  const isContent = (node: ElementContent) => list.type !== 'task' || !isTag(node, 'label')

  return element.children.flatMap((child) => {
    if (isBlank(child)) return []
    // Some editors write a nested list, or bare text, beside the items rather than into one.
    const item = isTag(child, 'li') ? child : undefined
    const dir = item ? within(item, around).dir : around.dir
    const checked = item?.properties.dataChecked === 'true'
    const parts = splitAtLists(liftLists(item?.children.filter(isContent) ?? [child]))
    return parts.flatMap((part, index) => {
      const [first] = part
      if (isList(first)) return convertListNode(first, deeperLevel, around)
      const inlines = convertInlineNodes(part, around)
      const text = { rightToLeft: isRightToLeft(inlines, dir), inlines }
      if (index === 0 && item) return [{ kind: 'listItem' as const, list, checked, ...text }]
      if (inlines.length === 0) return []
      return [{ kind: 'paragraph' as const, itemLevel: indentLevel, ...text }]
    })
  })
}
