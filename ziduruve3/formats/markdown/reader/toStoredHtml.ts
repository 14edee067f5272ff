/*
 * Turns a Markdown tree into one HTML string by building hast nodes and serialising them at the
 * end. The whole tree is first searched for link definitions and embedded tags, since a reference
 * may stand before its definition. Then convert and childrenOf call each other down the tree,
 * handing on the same context, which they only read. Some nodes that are not converted come out as
 * their Markdown source instead.
 */
import { isMostlyPadding } from '@shared/text/isMostlyPadding'
import type { Element, ElementContent, Literal, Properties } from 'hast'
import { toHtml } from 'hast-util-to-html'
import type { Code, Definition, List, ListItem, Parents, Root, RootContent, Table } from 'mdast'
import { visit } from 'unist-util-visit'
import { element, text } from '../../html/tree'
import type { InlineAtom } from '../inlineAtoms'
import { asMarkup, markupTags } from '@shared/text/embeddedHtml'

interface RawHtml extends Literal {
  type: 'raw'
}

/**
 * hast has no raw node of its own. Without this, the type checker would refuse one among an
 * element's children.
 */
declare module 'hast' {
  interface ElementContentMap {
    raw: RawHtml
  }
  interface RootContentMap {
    raw: RawHtml
  }
}

interface Context {
  /**
   * Node positions are offsets into this string, so it must be the very text that the tree was
   * parsed from.
   */
  source: string
  /** The link definitions that something refers to, by identifier. */
  definitions: Map<string, Definition>
  tags: Set<string>
}

const markTags = { strong: 'strong', emphasis: 'em', delete: 's', blockquote: 'blockquote' }

export function toStoredHtml(tree: Root, source: string): string {
  const context = { source, definitions: usedDefinitions(tree), tags: markupTags(tree) }
  // Without this option, raw nodes would be escaped and embedded markup would show as text.
  return toHtml(childrenOf(tree, context), { allowDangerousHtml: true })
}

/** Each line as a paragraph of plain text. */
export function textParagraphs(lines: string): Element[] {
  // An empty line gives a paragraph too: "a", an empty line and "b" become three.
  return lines.split('\n').map((line) => paragraph([text(line)]))
}

function asSource({ position }: RootContent, { source }: Context): Element[] {
  return textParagraphs(source.slice(position?.start.offset, position?.end.offset))
}

function paragraph(children: ElementContent[]): Element {
  return element('p', { dir: 'auto' }, children)
}

/** In characters. HTML repeats an address, or the picture that it holds, at every reference. */
const MOST_REPEATED = 20_000_000

function usedDefinitions(tree: Root): Map<string, Definition> {
  const uses = new Map<string, number>()
  const definitions: Definition[] = []
  visit(tree, (node) => {
    // Collected last to first, because a Map keeps the last entry for a key: of two definitions
    // with the same identifier, the earlier one in the document wins.
    if (node.type === 'definition') definitions.unshift(node)
    if (node.type === 'linkReference' || node.type === 'imageReference')
      uses.set(node.identifier, (uses.get(node.identifier) ?? 0) + 1)
  })
  let repeated = 0
  const isUsed = ({ identifier, url, title }: Definition) => {
    // An address of 30 characters with a title of 10, referred to three times, counts as 120.
    const length = (uses.get(identifier) ?? 0) * (url.length + (title?.length ?? 0))
    // One that would exceed the limit adds nothing to the sum, so a shorter one after it may still
    // fit.
    if (!uses.has(identifier) || repeated + length > MOST_REPEATED) return false
    repeated += length
    return true
  }
  return new Map(definitions.filter(isUsed).map((it) => [it.identifier, it]))
}

function childrenOf(parent: Parents, context: Context): ElementContent[] {
  return parent.children.flatMap((node) => convert(node, parent, context))
}

function convert(
  node: RootContent,
  parent: Parents,
  context: Context,
): ElementContent | ElementContent[] {
  switch (node.type) {
    case 'text':
      return text(node.value)
    case 'paragraph':
      return paragraph(childrenOf(node, context))
    case 'heading':
      return element(`h${node.depth}`, {}, childrenOf(node, context))
    case 'strong':
    case 'emphasis':
    case 'delete':
    case 'blockquote':
      return element(markTags[node.type], {}, childrenOf(node, context))
    case 'inlineCode':
      return element('code', {}, [text(node.value)])
    case 'break':
      return element('br')
    case 'thematicBreak':
      return element('hr')
    case 'link':
    case 'linkReference': {
      const target = node.type === 'link' ? node : context.definitions.get(node.identifier)
      // Without a kept definition, href and title are undefined and the serialiser leaves them
      // out, but the link's words remain.
      return element(
        'a',
        { href: target?.url, title: target?.title ?? undefined },
        childrenOf(node, context),
      )
    }
    case 'image':
    case 'imageReference': {
      const target = node.type === 'image' ? node : context.definitions.get(node.identifier)
      return element('img', {
        src: target?.url,
        alt: node.alt ?? undefined,
        title: target?.title ?? undefined,
      })
    }
    case 'definition':
      // Compared by identity, not by identifier: a kept definition vanishes, as its references
      // carry the address, while unused, duplicate or too long ones stay visible as source.
      return context.definitions.get(node.identifier) === node ? [] : asSource(node, context)
    case 'html':
      return embeddedHtml(node.value, parent, context)
    case 'code':
      return codeBlock(node)
    case 'list':
      return list(node, context)
    case 'table':
      return isMostlyPadding(node) ? asSource(node, context) : table(node, context)
    case 'footnotex': {
      const content = paragraph(childrenOf(node, context))
      return element('div', { dataType: 'footnote', name: node.name }, [content])
    }
    case 'blockTex':
      return element('div', { dataType: 'block-tex', tex: node.value })
    case 'inlineTex':
    case 'reference':
    case 'citation':
      return inlineAtom(node)
    // A node type without a case above disappears together with its children.
    default:
      return []
  }
}

function inlineAtom(node: InlineAtom): Element {
  if (node.type === 'inlineTex') return element('span', { dataType: 'inline-tex', tex: node.value })
  // As a boolean, false would drop the attribute; as a string it is written out.
  const wrapped = node.type === 'citation' ? String(node.wrapped) : undefined
  return element('span', { dataType: node.type, name: node.value, wrapped })
}

function embeddedHtml(
  value: string,
  parent: Parents,
  context: Context,
): ElementContent | ElementContent[] {
  const markup = asMarkup(value, context.tags)
  if (markup) return { type: 'raw', value: markup }
  // These parents hold blocks, so the text needs paragraphs of its own. Elsewhere it stands amid a
  // line and must stay inline.
  const isBlock = ['root', 'blockquote', 'listItem'].includes(parent.type)
  return isBlock ? textParagraphs(value) : text(value)
}

function codeBlock({ lang, meta, value }: Code): Element {
  const className = lang ? [`language-${lang}`] : undefined
  return element('pre', { meta }, [element('code', { className }, [text(value)])])
}

function list({ ordered, start, children }: List, context: Context): Element {
  const items = children.map((item) => listItem(item, context))
  // A start of 1 is the default in HTML and is omitted, while 0 or 5 is written.
  if (ordered)
    return element('ol', { start: start === 1 ? undefined : (start ?? undefined) }, items)
  // The first item decides for the whole list. An unchecked box is false, not null, so it makes a
  // task list too.
  return element('ul', children[0]?.checked == null ? {} : { className: ['task'] }, items)
}

function listItem(item: ListItem, context: Context): Element {
  const properties: Properties = item.checked ? { dataChecked: 'true' } : {}
  return element('li', properties, childrenOf(item, context))
}

function table({ align, children }: Table, context: Context): Element {
  // The widest row sets the width: with a header of two cells and a row of three, the header gets
  // an empty third cell.
  const columns = Math.max(...children.map((row) => row.children.length))
  const rows = children.map((row, rowIndex) => {
    const cells = Array.from({ length: columns }, (_, column) => {
      const cell = row.children[column]
      const side = align?.[column] ?? 'left'
      return element(rowIndex === 0 ? 'th' : 'td', { align: side === 'left' ? undefined : side }, [
        element('p', {}, cell ? childrenOf(cell, context) : []),
      ])
    })
    return element('tr', {}, cells)
  })
  return element('table', {}, [element('tbody', {}, rows)])
}
