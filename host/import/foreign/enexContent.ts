import type { Element, ElementContent, Parents, Root, RootContent } from 'hast'
import { toHtml } from 'hast-util-to-html'
import { convertChecklists, ownStyle, taskItem, taskList } from './checklists'
import { readXmlTree } from './xmlTree'

export interface EnexTask {
  title: string
  taskStatus: string
  taskGroupNoteLevelID: string
  sortWeight: string
}

const byWeight = (a: EnexTask, b: EnexTask) =>
  Number(a.sortWeight > b.sortWeight) - Number(a.sortWeight < b.sortWeight)

function listOf(tasks: EnexTask[]): Element {
  const items = tasks.toSorted(byWeight).map(({ title, taskStatus }) => {
    const content: ElementContent[] = [{ type: 'text', value: title.trim() }]
    return taskItem(taskStatus.trim() === 'completed', content)
  })
  return taskList(items)
}

/** Puts the tasks in the place of their group's notice, and those without one at the end. */
function placeTasks(tree: Root, tasks: EnexTask[]): void {
  let unplaced = tasks
  function place(parent: Parents) {
    parent.children.forEach((node, index) => {
      if (node.type !== 'element') return
      const id = ownStyle(node, 'task-group') && ownStyle(node, 'id')
      const isOfGroup = (task: EnexTask) => task.taskGroupNoteLevelID.trim() === id
      const group = id ? unplaced.filter(isOfGroup) : []
      if (group.length === 0) return place(node)
      unplaced = unplaced.filter((task) => !isOfGroup(task))
      parent.children[index] = listOf(group)
    })
  }
  place(tree)
  if (unplaced.length > 0) tree.children.push(listOf(unplaced))
}

/** Code is written as lines in a frame, which alone would not keep their indentation. */
function markCode(parent: Parents): void {
  for (const node of parent.children) {
    if (node.type !== 'element') continue
    if (ownStyle(node, 'codeblock') === 'true')
      Object.assign(node, { tagName: 'pre', properties: {} })
    else markCode(node)
  }
}

/** Offers each picture that lies in the text itself to `keep`, and takes out those that it takes. */
async function moveDataPictures(parent: Parents, keep: (address: string) => Promise<boolean>) {
  const left: (ElementContent | RootContent)[] = []
  for (const node of parent.children) {
    const address = node.type === 'element' && node.tagName === 'img' && String(node.properties.src)
    if (address && /^data:image\//i.test(address) && (await keep(address))) continue
    if (node.type === 'element') await moveDataPictures(node, keep)
    left.push(node)
  }
  parent.children = left as RootContent[] & ElementContent[]
}

/** Whatever is wrong in a note's XML, its words stay. */
async function readNote(content: string): Promise<Root> {
  const tree = await readXmlTree(content)
  const children = tree.children.flatMap((node) => {
    const isBareWrapping =
      node.type === 'element' &&
      node.tagName === 'en-note' &&
      Object.keys(node.properties).length === 0
    return isBareWrapping ? node.children : [node]
  })
  return { ...tree, children }
}

export async function enexContentToHtml(
  content: string,
  tasks: EnexTask[],
  keepPicture: (address: string) => Promise<boolean>,
): Promise<string> {
  const tree = await readNote(content)
  markCode(tree)
  convertChecklists(tree)
  placeTasks(tree, tasks)
  await moveDataPictures(tree, keepPicture)
  return toHtml(tree)
}
