import type { Element, ElementContent, Root } from 'hast'
import {
  attribute,
  classesOf,
  element,
  isBlank,
  isBlock,
  isTag,
  removeClass,
  rewriteElements,
} from './tree'

const CHECKED_STYLE = /--en-checked:\s*(true|false)/

export function isTickBox(
  node: ElementContent | undefined,
): node is Element & { tagName: 'input' } {
  return isTag(node, 'input') && attribute(node, 'type').toLowerCase() === 'checkbox'
}

/** Lists of other products that have boxes to tick become task lists, as they are stored. */
export function adoptTaskLists(tree: Root): void {
  rewriteElements(tree, (node) => {
    // An unknown element is never empty to the parser: the text that follows is inside it.
    if (node.tagName !== 'en-todo') return
    const checked = attribute(node, 'checked') === 'true'
    node.tagName = 'span'
    node.properties = {}
    node.children.unshift(element('input', { type: 'checkbox', checked, ariaReadOnly: 'true' }))
  })
  rewriteElements(tree, (list) => {
    if (!isTag(list, 'ul', 'ol') || list.properties.dataType === 'taskList') return
    const items = list.children.filter((child) => isTag(child, 'li'))
    const ticks = items.map(takeTick)
    if (ticks.every((tick) => tick === undefined)) return

    items.forEach((item, index) => {
      if (ticks[index]) item.properties.dataChecked = 'true'
    })
    // A task list has no numbers.
    Object.assign(list, { tagName: 'ul' })
    list.properties.className = [...classesOf(list).filter((name) => name !== 'task'), 'task']
  })
}

function takeTick(item: Element): boolean | undefined {
  const styled = CHECKED_STYLE.exec(attribute(item, 'style'))
  if (styled) {
    item.properties.style = undefined
    return styled[1] === 'true'
  }
  if (item.properties.role === 'checkbox') {
    // The box is a picture.
    const box = item.children.findIndex((child) => isTag(child, 'img'))
    if (box >= 0) item.children.splice(box, 1)
    const checked = item.properties.ariaChecked === 'true'
    Object.assign(item.properties, { role: undefined, ariaChecked: undefined })
    return checked
  }
  let parent = item
  for (;;) {
    // A browser puts a break before a box with which a copy begins.
    const index = parent.children.findIndex((child) => !isBlank(child) && !isTag(child, 'br'))
    const first = parent.children[index]
    if (isTickBox(first)) {
      parent.children.splice(0, index + 1)
      dropLeadingBlank(parent.children)
      return Boolean(first.properties.checked)
    }
    if (first?.type !== 'element' || isTag(first, 'ul', 'ol', 'table')) return undefined
    parent = first
  }
}

/** Markup has a blank between a box and its text. */
export function dropLeadingBlank([first]: ElementContent[]): void {
  if (first?.type === 'text') first.value = first.value.replace(/^[ \t\r\n]+/, '')
}

/** Presents a stored task list with boxes, which only the view form makes read-only. */
export function presentTaskList(list: Element, readOnly: boolean): void {
  list.properties.dataType = 'taskList'
  removeClass(list, 'task')
  for (const item of list.children) if (isTag(item, 'li')) presentTaskItem(item, readOnly)
}

export function presentTaskItem(item: Element, readOnly: boolean): void {
  const checked = item.properties.dataChecked === 'true'
  // Pages allow no inline handlers: the preview cancels clicks on read-only boxes itself.
  const ariaReadOnly = readOnly ? 'true' : undefined
  item.properties.dataType = 'taskItem'
  item.properties.dataChecked = String(checked)
  item.children = [
    element('label', {}, [element('input', { type: 'checkbox', checked, ariaReadOnly })]),
    element('div', {}, withLeadingParagraph(item.children)),
  ]
}

function withLeadingParagraph(children: ElementContent[]): ElementContent[] {
  const firstBlock = children.findIndex(isBlock)
  if (firstBlock < 0) return [element('p', {}, children)]
  const inline = children.slice(0, firstBlock)
  const blocks = children.slice(firstBlock)
  if (inline.every(isBlank) && isTag(blocks[0], 'p')) return blocks
  return [element('p', {}, inline), ...blocks]
}
