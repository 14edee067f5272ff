/*
 * Turns a property list's XML into plain values: the tree is read first, then the first dictionary
 * under the root is converted recursively. A fault that the parser reports ends the reading with
 * an error.
 */
import type { Element, Parents } from 'hast'
import { readXmlTree } from './xmlTree'

const elementsOf = (parent: Parents | undefined) =>
  (parent?.children ?? []).filter((child): child is Element => child.type === 'element')

const textOf = ({ children }: Element) =>
  children.map((child) => (child.type === 'text' ? child.value : '')).join('')

function valueOf(element: Element): unknown {
  const { tagName } = element
  const children = elementsOf(element)
  if (tagName === 'true' || tagName === 'false') return tagName === 'true'
  // Empty items are dropped, so later ones move up.
  if (tagName === 'array') return children.map(valueOf).filter((item) => item !== null)
  if (tagName !== 'dict') return textOf(element).trimStart() || null

  // Each key pairs with the element right after it; a last key without one is left out.
  const pairs = children.flatMap((key, position) => {
    const value = children[position + 1]
    return key.tagName === 'key' && value ? [[textOf(key), valueOf(value)]] : []
  })
  return Object.fromEntries(pairs)
}

/** The top-level dictionary. Numbers and dates stay texts; an empty element is null. */
export async function readPropertyList(xml: string): Promise<unknown> {
  const [root] = elementsOf(
    await readXmlTree(xml, (message) => {
      throw new Error(message)
    }),
  )
  const isList = root?.tagName === 'plist'
  const dictionary = isList && elementsOf(root).find(({ tagName }) => tagName === 'dict')
  // Text with too much markup also ends here, since its tree holds no elements.
  if (!dictionary) throw new Error('Not a property list')
  return valueOf(dictionary)
}
