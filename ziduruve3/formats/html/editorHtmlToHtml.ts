/*
 * Reverses the editor's markup into stored HTML on one parsed tree that is changed in place.
 * Whole-tree steps come first, then each element is dispatched by its tag to a helper that mutates
 * it and returns nothing, so the element keeps its place.
 */
import type { Element } from 'hast'
import type { Conversion } from '../conversion'
import { restoreAtoms } from './sources'
import {
  attribute,
  classesOf,
  isBlank,
  isTag,
  parseHtml,
  removeClass,
  rewriteElements,
  serializeHtml,
} from './tree'
import { PAGE_BREAK_STYLE } from './vocabulary'

/** What the word editor writes, to the stored form. */
export async function convert(editorHtml: string): Promise<Conversion> {
  const tree = parseHtml(editorHtml)
  const last = tree.children.at(-1)
  if (isTag(last, 'p') && last.children.length === 0) tree.children.pop()
  restoreAtoms(tree)
  rewriteElements(tree, (node) => {
    switch (node.tagName) {
      case 'ul':
        return storeList(node)
      case 'li':
        return unwrapFirstParagraph(node)
      case 'div':
        return storePageBreak(node)
      case 'mark':
        return storeHighlight(node)
    }
  })
  return { value: serializeHtml(tree), metadata: {} }
}

function storeList(list: Element): void {
  if (list.properties.dataType !== 'taskList') return
  list.properties.dataType = undefined
  list.properties.className = [...classesOf(list), 'task']
  for (const item of list.children) if (isTag(item, 'li')) storeTaskItem(item)
}

function storeTaskItem(item: Element): void {
  // The second child holds the words of the item. Taking over its children drops both that wrapper
  // and whatever stood first.
  const content = item.children[1]
  if (item.properties.dataType !== 'taskItem' || content?.type !== 'element') return
  item.properties.dataType = undefined
  // Only "false" is removed, so a ticked item keeps its attribute and an unticked one has none.
  if (item.properties.dataChecked === 'false') item.properties.dataChecked = undefined
  item.children = content.children
}

function unwrapFirstParagraph(item: Element): void {
  const [first, second] = item.children
  if (!isTag(first, 'p')) return
  // Without its element an empty line is not read back, and the next one would be the item's first.
  if (first.children.every(isBlank) && isTag(second, 'p')) return
  // `<li><p>a</p><p>b</p></li>` becomes `<li>a<p>b</p></li>`: later paragraphs keep their element.
  item.children = [...first.children, ...item.children.slice(1)]
}

function storePageBreak(div: Element): void {
  if (!classesOf(div).includes('pageBreak')) return
  removeClass(div, 'pageBreak')
  div.properties.style = PAGE_BREAK_STYLE
  div.children = []
}

function storeHighlight(mark: Element): void {
  mark.tagName = 'span'
  mark.properties.dataColor = undefined
  // `background-color: red; color: unset;` leaves `background-color: red;`. If nothing is left,
  // undefined drops the attribute.
  mark.properties.style = attribute(mark, 'style').replace('color: unset;', '').trim() || undefined
}
