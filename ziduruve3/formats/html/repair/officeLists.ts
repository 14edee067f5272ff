import type { Element, ElementContent, Parents, Root } from 'hast'
import { attribute, element, isBlank, isTag, rewriteElements, textOf } from '../tree'

const LEVEL = /mso-list:[^;]* level(\d+)/i
const IS_MARKER = /mso-list:\s*ignore/i

interface OpenList {
  level: number
  list: Element
}

/** An office suite copies list items as paragraphs, with their markers as text. */
export function adoptOfficeLists(tree: Root): void {
  gatherItems(tree)
  rewriteElements(tree, gatherItems)
}

function gatherItems(parent: Parents): void {
  const children = parent.children as ElementContent[]
  if (!children.some(levelOf)) return

  const gathered: ElementContent[] = []
  const open: OpenList[] = []
  for (const node of children) {
    const level = levelOf(node)
    if (level && node.type === 'element') {
      openList(gathered, open, level, takeMarker(node)).children.push(
        element('li', {}, node.children),
      )
    } else if (open.length === 0 || (!isBlank(node) && node.type !== 'comment')) {
      open.length = 0
      gathered.push(node)
    }
  }
  parent.children = gathered
}

/** Numbered headings have a level, too, and so have the items of a list that is already one. */
function levelOf(node: ElementContent): number {
  return isTag(node, 'p') ? Number(LEVEL.exec(attribute(node, 'style'))?.[1] ?? 0) : 0
}

/** The list that an item of this level and marker continues, or a new one. */
function openList(
  blocks: ElementContent[],
  open: OpenList[],
  level: number,
  marker: string,
): Element {
  const [, number] = /^(\d+|[a-z]+)[.)]/i.exec(marker) ?? []
  const tagName = number ? 'ol' : 'ul'
  while (open.length > 0 && open.at(-1)!.level > level) open.pop()
  const last = open.at(-1)
  if (last?.level === level) {
    if (last.list.tagName === tagName) return last.list
    open.pop()
  }
  const start = Number(number) > 1 ? Number(number) : undefined
  const list = element(tagName, { start })
  const above = open.at(-1)?.list.children.at(-1)
  if (above?.type === 'element') above.children.push(list)
  else blocks.push(list)
  open.push({ level, list })
  return list
}

function takeMarker(parent: Element): string {
  for (const [index, child] of parent.children.entries()) {
    if (child.type !== 'element') continue
    if (IS_MARKER.test(attribute(child, 'style'))) {
      parent.children.splice(index, 1)
      return textOf(child).trim()
    }
    const marker = takeMarker(child)
    if (marker) return marker
  }
  return ''
}
