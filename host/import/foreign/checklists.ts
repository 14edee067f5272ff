// Another product's check marks as the task lists of our editor: `ul.task` with `data-checked`.
import type { Element, ElementContent, Nodes, Parents, RootContent } from 'hast'

const BLOCKS = new Set(
  `blockquote center div dl dt dd en-note h1 h2 h3 h4 h5 h6 hr li ol p pre section table tbody td
   tfoot th thead tr ul`.split(/\s+/),
)

/** Narrows only where it holds. */
function isTag<Tag extends string>(
  node: Nodes | undefined,
  ...tagNames: Tag[]
): node is Element & { tagName: Tag } {
  return node?.type === 'element' && (tagNames as string[]).includes(node.tagName)
}

/** A call takes some ten thousand arguments, and a note may hold more elements. */
function append(nodes: ElementContent[], others: ElementContent[]): void {
  for (const other of others) nodes.push(other)
}

const isBlock = (node: Nodes) => node.type === 'element' && BLOCKS.has(node.tagName)
const isFilled = (node: Nodes) => node.type !== 'text' || /\S/.test(node.value)
const isTaskList = (node: Nodes | undefined): node is Element =>
  isTag(node, 'ul') && String(node.properties.className) === 'task'

/** The value of one of the product's own style properties, which say what an element is. */
export function ownStyle({ properties }: Element, name: string): string | undefined {
  return new RegExp(`-en-${name}:\\s*([\\w-]+)`).exec(String(properties.style ?? ''))?.[1]
}

export function taskItem(checked: boolean, content: ElementContent[]): Element {
  const [only, ...others] = content.filter(isFilled)
  const children = isTag(only, 'div') && others.length === 0 ? only.children : content
  const properties = checked ? { dataChecked: 'true' } : {}
  return { type: 'element', tagName: 'li', properties, children }
}

export function taskList(children: ElementContent[]): Element {
  return { type: 'element', tagName: 'ul', properties: { className: ['task'] }, children }
}

function findBox(nodes: ElementContent[]): Element | undefined {
  for (const node of nodes) {
    if (isTag(node, 'en-todo')) return node
    const inner = node.type === 'element' && !isBlock(node) && findBox(node.children)
    if (inner) return inner
  }
  return undefined
}

const isChecked = (box: Element) => box.properties.checked === 'true'

/** Takes the line's box away, and shows any other as a sign. */
function withoutBox(nodes: ElementContent[], box: Element): ElementContent[] {
  return nodes.flatMap((node): ElementContent[] => {
    if (node === box || node.type !== 'element') return node === box ? [] : [node]
    if (isTag(node, 'en-todo')) return [{ type: 'text', value: isChecked(node) ? '☑ ' : '☐ ' }]
    return [{ ...node, children: withoutBox(node.children, box) }]
  })
}

/** A line ends at a break, and a box begins a new one. */
function splitLines(nodes: ElementContent[]): ElementContent[][] {
  const lines: ElementContent[][] = [[]]
  for (const node of nodes) {
    if (isTag(node, 'br', 'en-todo')) lines.push([])
    if (!isTag(node, 'br')) lines.at(-1)?.push(node)
  }
  return lines.filter((line) => line.some(isFilled))
}

function joinTaskLists(nodes: ElementContent[]): ElementContent[] {
  const joined: ElementContent[] = []
  for (const node of nodes) {
    const last = joined.findLast(isFilled)
    if (isTaskList(node) && isTaskList(last)) append(last.children, node.children)
    else joined.push(node)
  }
  return joined
}

function convertInline(nodes: ElementContent[]): ElementContent[] {
  if (!findBox(nodes)) return nodes
  const lines = splitLines(nodes).map((line): Element => {
    const box = findBox(line)
    if (box) return taskList([taskItem(isChecked(box), withoutBox(line, box))])
    return { type: 'element', tagName: 'div', properties: {}, children: line }
  })
  return joinTaskLists(lines)
}

/** The tasks that a list's item stands for; none for an ordinary item. */
function tasksOf(item: Element, list: Element): ElementContent[] {
  const checked = ownStyle(item, 'checked')
  if (checked || ownStyle(list, 'todo') === 'true') {
    return [taskItem(checked === 'true', item.children)]
  }
  const [first, ...others] = item.children.filter(isFilled)
  if (!isTaskList(first) || !others.every((node) => isTag(node, 'ul', 'ol'))) return []
  const last = first.children.at(-1)
  if (last?.type === 'element') append(last.children, others)
  return first.children
}

function convertList(list: Element): ElementContent[] {
  const parts: Element[] = []
  for (const item of list.children.filter(isFilled)) {
    const tasks = isTag(item, 'li') ? tasksOf(item, list) : []
    const last = parts.at(-1)
    if (last && isTaskList(last) === tasks.length > 0) {
      append(last.children, tasks.length > 0 ? tasks : [item])
    } else {
      parts.push(tasks.length > 0 ? taskList(tasks) : { ...list, children: [item] })
    }
  }
  return parts.some(isTaskList) ? parts : [list]
}

function convertBlock(node: Element): ElementContent[] {
  if (isTag(node, 'ul', 'ol') && !isTaskList(node)) return convertList(node)
  const [only, ...others] = node.children.filter(isFilled)
  return isTag(node, 'div', 'p') && isTaskList(only) && others.length === 0 ? [only] : [node]
}

/** Each line with a check box becomes a task, and neighbouring tasks share a list. */
export function convertChecklists(parent: Parents): void {
  for (const child of parent.children) if (child.type === 'element') convertChecklists(child)
  if (parent.type === 'element' && !isBlock(parent)) return

  const converted: ElementContent[] = []
  let inline: ElementContent[] = []
  for (const child of parent.children as ElementContent[]) {
    if (child.type === 'element' && isBlock(child)) {
      append(converted, convertInline(inline))
      append(converted, convertBlock(child))
      inline = []
    } else {
      inline.push(child)
    }
  }
  append(converted, convertInline(inline))
  // A list within an item is below that item's own task, not beside it.
  const children = isTag(parent, 'li') ? converted : joinTaskLists(converted)
  parent.children = children as RootContent[] & ElementContent[]
}
