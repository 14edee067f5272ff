import {
  isMap,
  isSeq,
  Pair,
  parse,
  parseDocument,
  stringify,
  type Document,
  type Node,
  type Tags,
} from 'yaml'
import { findFrontMatter, hasKey } from '../../formats/markdown/reader/frontMatter'
import { isRecord, type FrontMatter } from '../../setup/word/markdown/yamlStorage'

const STYLE = { trueStr: 'True', falseStr: 'False', nullStr: 'Null', lineWidth: 0 }

/** A telephone number may begin with a zero, or have more digits than a number can hold. */
const numbersAsWritten = (tags: Tags): Tags =>
  tags.map((tag) => {
    if (typeof tag === 'string' || tag.collection || !/:(int|float)$/.test(tag.tag)) return tag
    const { stringify } = tag
    return { ...tag, stringify: (item, ...rest) => item.source ?? stringify?.(item, ...rest) ?? '' }
  })

/** As hosts see it, who get and give the values as JSON. */
const jsonOf = (node: Node, document: Document) => JSON.stringify(node.toJS(document))

/** Tells which item of a list one was before another was removed. */
const identityOf = (item: unknown) =>
  isRecord(item) && item.id ? String(item.id) : JSON.stringify(item)

/** Changes of the earlier node only what has another value, so that the rest stays as it was written. */
function nodeFor(value: unknown, earlier: Node | null | undefined, document: Document): Node {
  if (earlier && jsonOf(earlier, document) === JSON.stringify(value)) return earlier
  if (isMap<unknown, Node | null>(earlier) && isRecord(value)) {
    const pairs = new Map(earlier.items.map((pair) => [String(pair.key), pair]))
    earlier.items = Object.entries(value).map(([name, item]) => {
      const { key = document.createNode(name), value: before } = pairs.get(name) ?? {}
      return new Pair(key, nodeFor(item, before, document))
    })
    return earlier
  }
  if (isSeq<Node>(earlier) && Array.isArray(value)) {
    const { items } = earlier
    const known = new Map(items.map((item) => [identityOf(item.toJS(document)), item]))
    earlier.items = value.map((item, index) => {
      const before = known.get(identityOf(item)) ?? items[index]
      return nodeFor(item, before?.clone() as Node | undefined, document)
    })
    return earlier
  }
  return document.createNode(value)
}

/** `source` is the YAML that was last read: only what the record changes is written anew. */
export function writeFrontMatter(record: FrontMatter, source?: string, format?: string): string {
  const isEmpty = Object.keys(record).length === 0
  if (format === 'json') return isEmpty ? '' : JSON.stringify(record)
  const earlier = readData(source ?? '', 'yaml')
  const isRead = isRecord(earlier)
  if (source !== undefined && JSON.stringify(isRead ? earlier : {}) === JSON.stringify(record)) {
    return `${source}\n`
  }
  if (isEmpty) return ''
  // What cannot be read has no place in the record, and stays as a comment.
  const known = isRead ? source : source?.replace(/^(?=[ \t]*[^\s#])/gm, '# ')
  const document: Document = parseDocument(known ?? '', { customTags: numbersAsWritten })
  document.contents = nodeFor(record, document.contents, document)
  try {
    return document.toString(STYLE)
  } catch {
    // What another value refers to may have been removed.
    return stringify(record, STYLE)
  }
}

/** Undefined for YAML that would not be found again between the "---" lines of a document. */
export function sourceOf(text: string): string | undefined {
  const source = text.replace(/\r\n?/g, '\n').replace(/\n$/, '')
  const { yamlSource } = findFrontMatter(`---\n${source}\n---`)
  return hasKey(source) && yamlSource === source ? source : undefined
}

/** Undefined for a text that does not parse. */
export function readData(text: string, format: string): unknown {
  try {
    return format === 'json' ? JSON.parse(text) : parse(text)
  } catch {
    return undefined
  }
}
