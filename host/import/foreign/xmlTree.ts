import { setImmediate } from 'node:timers/promises'
import type { Element, Properties, Root } from 'hast'
import { createXmlRepair } from './repairXml'
import { XmlParser } from './xmlParser'

/** More than anyone nests, and few enough for a recursion. What lies deeper joins the last level. */
const MAX_DEPTH = 100

/** Beyond it the parser itself would take longer and longer for each element. */
const MAX_IGNORED_DEPTH = 10_000

/** Elements and attributes: many times what anybody writes. A small archive can unpack to far more. */
const MAX_PARTS = 1_000_000

/** The host answers others between them. */
const PIECE_LENGTH = 1024 * 1024

const TOO_MUCH = new Error('The text has more markup than the memory might hold')

/** Notes are HTML at heart, where these hold nothing and may stay open. */
const VOID_ELEMENTS = /^(?:area|base|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/i

/** Under the names by which HTML trees know them. */
function propertiesOf({ class: classes, ...others }: Record<string, string>): Properties {
  return classes === undefined ? others : { ...others, className: classes.trim().split(/\s+/) }
}

/**
 * The elements of an XML text, or of HTML that closes what it opens. An HTML parser would have
 * `<div/>` hold all that follows it. It would also open anew, in every paragraph, what an earlier one
 * had left open, and so make a huge tree of a short text. What has too much markup stays as its source.
 */
export async function readXmlTree(xml: string, onFault = (_message: string) => {}): Promise<Root> {
  const root: Root = { type: 'root', children: [] }
  const open: Element[] = []
  let deeper = 0
  let parts = 0
  const siblings = () => (open.at(-1) ?? root).children
  const appendText = (value: string) => void siblings().push({ type: 'text', value })

  function countPart() {
    if (++parts > MAX_PARTS) throw TOO_MUCH
  }

  const parser = new XmlParser(onFault)
  parser.on('attribute', countPart)
  parser.on('opentag', ({ name, attributes }) => {
    countPart()
    const tagName = name.toLowerCase()
    const properties = propertiesOf(attributes as Record<string, string>)
    const element: Element = { type: 'element', tagName, properties, children: [] }
    siblings().push(element)
    if (VOID_ELEMENTS.test(tagName)) return
    if (open.length < MAX_DEPTH) open.push(element)
    else if (++deeper > MAX_IGNORED_DEPTH) throw TOO_MUCH
  })
  parser.on('closetag', ({ name }) => {
    if (VOID_ELEMENTS.test(name)) return
    if (deeper > 0) deeper--
    else open.pop()
  })
  parser.on('text', appendText)
  parser.on('cdata', appendText)
  try {
    const repair = createXmlRepair()
    for (let start = 0; start < xml.length; start += PIECE_LENGTH) {
      parser.write(repair(xml.slice(start, start + PIECE_LENGTH), false))
      await setImmediate()
    }
    parser.write(repair('', true)).close()
  } catch (error) {
    if (error !== TOO_MUCH) throw error
    root.children = [{ type: 'text', value: xml }]
  }
  return root
}
