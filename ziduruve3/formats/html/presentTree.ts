import type { Element, ElementContent, Root } from 'hast'
import type { ConversionMode, TocEntry } from '../conversion'
import { showsSomething } from './repair/lines'
import { presentTaskList } from './taskLists'
import { attribute, classesOf, element, isTag, rewriteElements, text, textOf } from './tree'
import { isPageBreakStyle, isScriptAddress, pictureStyle } from './vocabulary'

/** Rewrites a tree in the stored form into the form of `mode` and lists its headings. */
export function presentTree(tree: Root, mode: ConversionMode): TocEntry[] {
  const tocs: TocEntry[] = []
  rewriteElements(tree, (node) => {
    if (/^h[1-6]$/.test(node.tagName)) tocs.push(identifyHeading(node))
    if (mode !== 'edit') labelAtom(node)
    switch (node.tagName) {
      case 'ul':
        if (classesOf(node).includes('task')) presentTaskList(node, mode === 'view')
        break
      case 'div':
        return presentPageBreak(node)
      case 'span':
        return mode === 'edit' ? presentHighlight(node) : undefined
      case 'a':
        return presentLink(node, mode)
      case 'img':
        node.properties.style = pictureStyle(node.properties.style)
        break
      case 'picture':
        node.children = withoutLateSources(node.children)
        break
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

/** Browsers ignore those behind the picture, but look at every picture again for each. */
function withoutLateSources(children: ElementContent[]): ElementContent[] {
  const picture = children.findIndex((child) => isTag(child, 'img'))
  return children.filter((child, index) => index < picture || !isTag(child, 'source'))
}

function identifyHeading(heading: Element): TocEntry {
  const id = `${Date.now()}${Math.random().toString(36).slice(2)}`
  heading.properties.id = id
  return { id, level: Number(heading.tagName[1]), text: textOf(heading) }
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
  // On paper a break follows the content of such an element, but that is no break itself.
  if (!isPageBreakStyle(attribute(div, 'style')) || div.children.some(showsSomething)) return
  div.properties.style = undefined
  div.properties.className = ['pageBreak']
  div.children = []
}

/** The editor reads a colour only from a `span`, so a coloured highlight becomes both. */
export function presentHighlight(span: Element): Element | undefined {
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
export function labelAtom(atom: Element): void {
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
