import { SaxesParser } from 'saxes'

interface XmlElement {
  name: string
  text: string
  children: XmlElement[]
}

function readTree(xml: string): XmlElement {
  const document: XmlElement = { name: '', text: '', children: [] }
  const open: XmlElement[] = []
  const current = () => open.at(-1) ?? document
  const appendText = (text: string) => void (current().text += text)

  const parser = new SaxesParser()
  parser.on('opentag', ({ name }) => {
    const element = { name, text: '', children: [] }
    current().children.push(element)
    open.push(element)
  })
  parser.on('closetag', () => void open.pop())
  parser.on('text', appendText)
  parser.on('cdata', appendText)
  parser.write(xml).close()
  return document
}

function valueOf({ name, text, children }: XmlElement): unknown {
  if (name === 'true' || name === 'false') return name === 'true'
  if (name === 'array') return children.map(valueOf).filter((item) => item !== null)
  if (name !== 'dict') return text.trimStart() || null

  const pairs = children.flatMap((key, position) => {
    const value = children[position + 1]
    return key.name === 'key' && value ? [[key.text, valueOf(value)]] : []
  })
  return Object.fromEntries(pairs)
}

/** The top-level dictionary. Numbers and dates stay texts; an empty element is null. */
export function readPropertyList(xml: string): unknown {
  const [root] = readTree(xml).children
  const dictionary = root?.name === 'plist' && root.children.find(({ name }) => name === 'dict')
  if (!dictionary) throw new Error('Not a property list')
  return valueOf(dictionary)
}
