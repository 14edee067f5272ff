import type { Element, ElementContent } from 'hast'
import { attribute, isBlank, isTag } from '../../formats/html/tree'
import type { DocxList, ListItemParagraph } from '../model'
import { isRightToLeft } from './direction'
import { countIn, isIgnored } from './elements'
import { convertInlineNodes, within, type Surroundings } from './inlines'

/** Word has nine levels. */
const DEEPEST_LEVEL = 8

/** The nodes without the lists among them and in their `div`s, which go into `lists`. */
function setListsAside(nodes: ElementContent[], lists: Element[]): ElementContent[] {
  return nodes.flatMap((node): ElementContent[] => {
    if (node.type !== 'element') return [node]
    if (isIgnored(node)) return []
    if (node.tagName === 'div') return [{ ...node, children: setListsAside(node.children, lists) }]
    if (node.tagName !== 'ul' && node.tagName !== 'ol') return [node]
    lists.push(node)
    return [{ ...node, children: [] }]
  })
}

function listType(element: Element): DocxList['type'] {
  if (attribute(element, 'dataType') === 'taskList') return 'task'
  return element.tagName === 'ol' ? 'ordered' : 'unordered'
}

export function convertListNode(
  element: Element,
  indentLevel: number,
  around: Surroundings,
): ListItemParagraph[] {
  const list = { type: listType(element), indentLevel, start: countIn(element, 'start') || 1 }
  const deeperLevel = Math.min(indentLevel + 1, DEEPEST_LEVEL)
  // A task's bullet stands for the check box in its label.
  const isContent = (node: ElementContent) => list.type !== 'task' || !isTag(node, 'label')

  return element.children.flatMap((child) => {
    if (isBlank(child)) return []
    // Some editors write a nested list, or bare text, beside the items rather than into one.
    const item = isTag(child, 'li') ? child : undefined
    const nested: Element[] = []
    const content = setListsAside(item?.children.filter(isContent) ?? [child], nested)
    const inlines = convertInlineNodes(content, around)
    const rightToLeft = isRightToLeft(inlines, item ? within(item, around).dir : around.dir)
    const checked = item?.properties.dataChecked === 'true'
    const own: ListItemParagraph[] =
      item || inlines.length > 0 ? [{ kind: 'listItem', list, checked, rightToLeft, inlines }] : []
    return own.concat(nested.flatMap((inner) => convertListNode(inner, deeperLevel, around)))
  })
}
