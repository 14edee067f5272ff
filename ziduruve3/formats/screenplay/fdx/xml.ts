/*
 * Holds XML as a tree of plain objects and strings, with the functions that build, search, parse
 * and write it. Parsing fills the tree from the events of a streaming parser, and serializing
 * walks it recursively back into text. Strings in the tree are unescaped; escaping happens while
 * they are written.
 */
import { SaxesParser } from 'saxes'

export interface XmlElement {
  name: string
  attributes: Record<string, string | undefined>
  children: XmlNode[]
}

/** Its text stands in the file as it is, so it must not hold two hyphens in a row. */
export interface XmlComment {
  comment: string
}

export type XmlNode = XmlElement | XmlComment | string

/** What no XML document may hold; one of these would make the whole file unreadable. */
const FORBIDDEN = /[^\t\n\r -\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu

export function element(
  name: string,
  attributes: XmlElement['attributes'] = {},
  children: XmlNode[] = [],
): XmlElement {
  return { name, attributes, children }
}

export function isElement(node: XmlNode | undefined, name: string): node is XmlElement {
  return typeof node === 'object' && 'name' in node && node.name === name
}

/**
 * An undefined parent gives an empty list, so lookups can be chained without checks in between.
 */
export function childrenNamed(parent: XmlElement | undefined, name: string): XmlElement[] {
  return parent?.children.filter((child) => isElement(child, name)) ?? []
}

export function ownText(parent: XmlElement): string {
  return parent.children.filter((child) => typeof child === 'string').join('')
}

/** The document as a nameless element. Throws unless the text is well-formed. */
export function parseXml(text: string): XmlElement {
  const document = element('')
  // The elements whose end tag has not come yet, innermost last. New nodes go into the last one,
  // and the nameless document stays at the bottom.
  const open = [document]
  const append = (node: XmlNode) => void open.at(-1)?.children.push(node)
  const parser = new SaxesParser()
  parser.on('opentag', ({ name, attributes }) => {
    const opened = element(name, attributes)
    append(opened)
    open.push(opened)
  })
  parser.on('closetag', () => void open.pop())
  parser.on('text', append)
  // CDATA becomes ordinary text here, so it is written back escaped and not as a CDATA section.
  parser.on('cdata', append)
  parser.on('comment', (comment) => append({ comment }))
  parser.write(text).close()
  return document
}

export function characterReference(character: string): string {
  return `&#x${character.charCodeAt(0).toString(16).toUpperCase()};`
}

function serializeNode(node: XmlNode): string {
  // XML text may not contain "]]>", so a ">" is escaped just after two closing brackets.
  if (typeof node === 'string') return node.replace(/[&<]|(?<=\]\])>/g, characterReference)
  if ('comment' in node) return `<!--${node.comment}-->`
  const attributes = Object.entries(node.attributes).map(([name, value]) =>
    value === undefined ? '' : ` ${name}="${value.replace(/[&<"]/g, characterReference)}"`,
  )
  const content = node.children.map(serializeNode).join('')
  return `<${node.name}${attributes.join('')}>${content}</${node.name}>`
}

export function serializeXml(root: XmlElement): string {
  const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="no"?>'
  // Filtering the finished string covers names, attributes, text and comments in one pass.
  return declaration + serializeNode(root).replace(FORBIDDEN, '')
}
