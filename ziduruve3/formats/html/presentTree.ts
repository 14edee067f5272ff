import type { Element, ElementContent, Root } from 'hast'
import type { ConversionMode, TocEntry } from '../conversion'
import {
  attribute,
  classesOf,
  element,
  isBlank,
  isBlock,
  isTag,
  removeClass,
  rewriteElements,
  text,
  textOf,
} from './tree'
import { isPageBreakStyle, isScriptAddress } from './vocabulary'

/** Rewrites a tree in the stored form into the form of `mode` and lists its headings. */
export function presentTree(tree: Root, mode: ConversionMode): TocEntry[] {
  const tocs: TocEntry[] = []
  rewriteElements(tree, (node) => {
    if (/^h[1-6]$/.test(node.tagName)) tocs.push(identifyHeading(node))
    if (mode !== 'edit') labelAtom(node)
    switch (node.tagName) {
      case 'ul':
        return presentList(node, mode)
      case 'li':
        return mode === 'edit' ? beginWithParagraph(node) : undefined
      case 'div':
        return presentPageBreak(node)
      case 'span':
        return mode === 'edit' ? presentHighlight(node) : undefined
      case 'a':
        return presentLink(node, mode)
      case 'table':
        return element('div', { className: ['tableWrapper'] }, [node])
      case 'pre':
        return presentCodeBlock(node)
      case 'script':
        Object.assign(node, element('noscript'))
    }
  })
  return tocs
}

function identifyHeading(heading: Element): TocEntry {
  const id = `${Date.now()}${Math.random().toString(36).slice(2)}`
  heading.properties.id = id
  return { id, level: Number(heading.tagName[1]), text: textOf(heading) }
}

function presentList(list: Element, mode: ConversionMode): void {
  if (!classesOf(list).includes('task')) return
  list.properties.dataType = 'taskList'
  removeClass(list, 'task')
  for (const item of list.children) if (isTag(item, 'li')) presentTaskItem(item, mode)
}

function presentTaskItem(item: Element, mode: ConversionMode): void {
  const checked = item.properties.dataChecked === 'true'
  // Pages allow no inline handlers: the preview cancels clicks on read-only boxes itself.
  const ariaReadOnly = mode === 'view' ? 'true' : undefined
  item.properties.dataType = 'taskItem'
  item.properties.dataChecked = String(checked)
  item.children = [
    element('label', {}, [element('input', { type: 'checkbox', checked, ariaReadOnly })]),
    element('div', {}, withLeadingParagraph(item.children)),
  ]
}

/** The editor would lift a block out of an item that has no paragraph before it. */
function beginWithParagraph(item: Element): void {
  const first = item.children.find((child) => !isBlank(child))
  if (first && isBlock(first) && !isTag(first, 'p')) item.children.unshift(element('p'))
}

function withLeadingParagraph(children: ElementContent[]): ElementContent[] {
  const firstBlock = children.findIndex(isBlock)
  if (firstBlock < 0) return [element('p', {}, children)]
  const inline = children.slice(0, firstBlock)
  const blocks = children.slice(firstBlock)
  if (inline.every(isBlank) && isTag(blocks[0], 'p')) return blocks
  return [element('p', {}, inline), ...blocks]
}

function presentCodeBlock(pre: Element): void {
  pre.properties.dataMeta = pre.properties.meta ?? pre.properties.dataMeta
  // A mark left open before the block is reopened around its code, and would hide the language.
  for (let inner = soleElement(pre); inner; inner = soleElement(inner)) {
    if (inner.tagName === 'code') pre.children = [inner]
  }
}

function soleElement({ children }: Element): Element | undefined {
  const [only] = children
  return children.length === 1 && only?.type === 'element' ? only : undefined
}

function presentPageBreak(div: Element): void {
  if (!isPageBreakStyle(attribute(div, 'style'))) return
  div.properties.style = undefined
  div.properties.className = ['pageBreak']
  div.children = []
}

/** The editor reads a colour only from a `span`, so a coloured highlight becomes both. */
function presentHighlight(span: Element): Element | undefined {
  const style = attribute(span, 'style')
  if (!style.includes('background-color:')) return
  span.tagName = 'mark'
  const color = /(?:^|;)\s*color:\s*([^;]+)/.exec(style)?.[1]?.trim()
  if (!color || color === 'unset') return
  return element('span', { style: `color: ${color};` }, [span])
}

function presentLink(link: Element, mode: ConversionMode): void {
  if (isScriptAddress(attribute(link, 'href'))) link.properties.href = undefined
  if (mode === 'edit') return
  link.properties.target = '_blank'
  link.properties.rel = ['noopener', 'noreferrer', 'nofollow']
}

/** Outside the editor nothing draws an atom, so it gets its name or source as text. */
function labelAtom(atom: Element): void {
  const name = attribute(atom, 'name')
  switch (atom.properties.dataType) {
    case 'block-tex':
    case 'inline-tex':
      atom.children = [text(attribute(atom, 'tex'))]
      break
    case 'reference':
      atom.children = [text(name)]
      break
    case 'citation':
      atom.children = [text(atom.properties.wrapped === 'true' ? `(${name})` : name)]
  }
}
