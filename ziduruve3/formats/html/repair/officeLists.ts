import type { Element, ElementContent, Parents, Root } from 'hast'
import { attribute, classesOf, element, isBlank, isTag, rewriteElements, textOf } from '../tree'

const LEVEL = /(?:^|;)\s*mso-list:[^;]* level(\d+)/i
const IS_MARKER = /mso-list:\s*ignore/i
const LEVEL_ATTRIBUTES = ['ariaLevel', 'dataAriaLevel', 'dataIndent', 'dataStringifyIndent']
const LEVEL_CLASS = /(?:indent|level)-?(\d+)$/i

interface Item {
  /** Only tells which of two items is deeper: some count from 0, others from 1. */
  level: number
  /** The list in which it was copied, without items. */
  list: Element
  item: Element
}

type OpenList = Omit<Item, 'item'>

/**
 * Office suites and chats copy the items of nested lists one after another, each with its level: as
 * paragraphs, with their markers as text, or as items of separate lists.
 */
export function adoptOfficeLists(tree: Root): void {
  gatherItems(tree)
  rewriteElements(tree, gatherItems)
}

function gatherItems(parent: Parents): void {
  const children = parent.children as ElementContent[]
  const found = children.map(itemsOf)
  if (!found.some(({ length }) => length > 0)) return

  const gathered: ElementContent[] = []
  const open: OpenList[] = []
  for (const [index, node] of children.entries()) {
    const items = found[index] ?? []
    for (const item of items) openList(gathered, open, item).children.push(item.item)
    if (items.length > 0) continue
    if (open.length === 0 || (!isBlank(node) && node.type !== 'comment')) {
      open.length = 0
      gathered.push(node)
    }
  }
  parent.children = gathered
}

/** The items that this node stands for, if it is part of such a list. */
function itemsOf(node: ElementContent): Item[] {
  // Numbered headings have a level, too.
  if (isTag(node, 'p')) return itemOfParagraph(node)
  if (isTag(node, 'ul', 'ol')) return itemsOfList(node)
  if (!isTag(node, 'div')) return []
  const parts = node.children.filter((child) => !isBlank(child))
  const items = parts.map((part) => (isTag(part, 'ul', 'ol') ? itemsOfList(part) : []))
  return items.every(({ length }) => length > 0) ? items.flat() : []
}

function itemOfParagraph(paragraph: Element): Item[] {
  const [, level] = LEVEL.exec(attribute(paragraph, 'style')) ?? []
  if (!level) return []
  const [, number] = /^(\d+|[a-z]+)[.)]/i.exec(takeMarker(paragraph)) ?? []
  const start = Number(number) > 1 ? Number(number) : undefined
  const list = element(number ? 'ol' : 'ul', { start })
  return [{ level: Number(level), list, item: element('li', {}, paragraph.children) }]
}

/** None where lists stand in the list already. */
function itemsOfList(list: Element): Item[] {
  const items = list.children.filter((child) => !isBlank(child))
  if (!items.every(isFlatItem)) return []
  const levels = items.map((item) => writtenLevel(item) ?? writtenLevel(list))
  if (levels.every((level) => level === undefined)) return []
  return items.map((item, index) => ({ level: levels[index] ?? 0, list, item }))
}

function isFlatItem(node: ElementContent): node is Element {
  return isTag(node, 'li') && !node.children.some((child) => isTag(child, 'ul', 'ol'))
}

function writtenLevel(node: Element): number | undefined {
  const inClass = classesOf(node).map((name) => LEVEL_CLASS.exec(name)?.[1])
  const written = [...LEVEL_ATTRIBUTES.map((name) => attribute(node, name)), ...inClass]
  const level = written.find(Boolean)
  return level === undefined ? undefined : Number(level)
}

/** The list that an item of this level and kind continues, or a new one. */
function openList(blocks: ElementContent[], open: OpenList[], { level, list }: Item): Element {
  while (open.length > 0 && open.at(-1)!.level > level) open.pop()
  const last = open.at(-1)
  if (last?.level === level) {
    if (last.list.tagName === list.tagName) return last.list
    open.pop()
  }
  const opened = { ...list, children: [] }
  const above = open.at(-1)?.list.children.at(-1)
  if (above?.type === 'element') above.children.push(opened)
  else blocks.push(opened)
  open.push({ level, list: opened })
  return opened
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
