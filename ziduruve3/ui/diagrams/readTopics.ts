/**
 * Turns a document's HTML into a tree of topics for a mind map. One walk over the child nodes
 * hangs lines and lists below the latest heading, and goes down into quotations, divs and list
 * items by recursion. Nodes are moved out of the body as their topics are made, so it is used up
 * afterwards.
 */
export interface Topic {
  content: string
  children: Topic[]
  payload?: { fold: number }
}

const BLOCKS = 'blockquote, div, h1, h2, h3, h4, h5, h6, hr, ol, p, pre, table, ul'

const isBlock = (node: Node): node is Element => node instanceof Element && node.matches(BLOCKS)

function createTopic(nodes: Node[]): Topic {
  const holder = nodes[0]?.ownerDocument?.createElement('div')
  holder?.append(...nodes)
  const content = holder?.innerHTML.trim() ?? ''
  // "fold" gives 1 and "foldAll" 2; without such a comment there is no payload.
  const [, folded] = /<!--\s*markmap: (fold|foldAll)\s*-->/.exec(content) ?? []
  const payload = folded ? { fold: folded === 'fold' ? 1 : 2 } : undefined
  return { content, children: [], payload }
}

/** The words with which an item begins. What follows them is its own topics. */
function wordsOf(item: Element): Node[] {
  const nodes = [...item.childNodes]
  const end = nodes.findIndex(isBlock)
  const words = end < 0 ? nodes : nodes.slice(0, end)
  // In a loose item, as in <li><p>a</p><ul>…</ul></li>, the words stand in the first paragraph. It
  // is removed, or addTopics would add it again as a child.
  const isLoose = words.every((node) => !node.textContent?.trim() && !(node instanceof Element))
  const paragraph = isLoose ? nodes[end] : undefined
  if (paragraph?.nodeName !== 'P') return words
  paragraph.remove()
  return [...paragraph.childNodes]
}

function addItems(list: Element, parent: Topic): void {
  // A list with start="3" gives "3. ", then "4. ".
  let number = list instanceof HTMLOListElement ? list.start : undefined
  for (const item of list.children) {
    const topic = createTopic(wordsOf(item))
    if (number !== undefined) topic.content = `${number++}. ${topic.content}`
    parent.children.push(topic)
    addTopics(item, topic)
  }
}

function addTopics(holder: Element, root: Topic): void {
  const headings = [{ level: 0, topic: root }]
  /** The line right above, to which a list belongs. */
  let line: Topic | undefined
  for (const node of [...holder.childNodes]) {
    // Skipped before line is cleared, so blanks between a paragraph and its list don't part them.
    if (!(node instanceof Element) && (node instanceof Comment || !node.textContent?.trim()))
      continue
    const [, digit] = /^H([1-6])$/.exec(node.nodeName) ?? []
    // After h2 and h3, another h2 drops both. Level 0 always stays, so there is always a parent.
    while (digit && headings.at(-1)!.level >= Number(digit)) headings.pop()
    const parent = headings.at(-1)!.topic
    const above = line ?? parent
    line = undefined
    if (node instanceof Element && node.matches('ol, ul')) addItems(node, above)
    else if (node instanceof Element && node.matches('blockquote, div')) addTopics(node, parent)
    else if (node.nodeName !== 'HR') {
      const topic = createTopic(digit || node.nodeName === 'P' ? [...node.childNodes] : [node])
      parent.children.push(topic)
      if (digit) headings.push({ level: Number(digit), topic })
      else line = topic
    }
  }
}

/** Every heading, line and item is a topic, so that the map leaves out no words. */
export function readTopics(body: Element): Topic {
  let root: Topic = { content: '', children: [] }
  // "I smiled <grin>" is no markup.
  for (const tag of body.querySelectorAll('*'))
    if (tag instanceof HTMLUnknownElement) tag.before(`<${tag.localName}>`)
  addTopics(body, root)
  // A single h1 over everything becomes the root itself; two keep the empty root above them.
  while (!root.content && root.children.length === 1) root = root.children[0]!
  return root
}
