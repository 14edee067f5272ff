import type { Element, Nodes, Root } from 'hast'
import { labelAtom } from './presentTree'
import { attribute, element, isTag, rewriteElements, text } from './tree'

/**
 * Some set-ups have no nodes for formulas, notes and citations, and let them be written as their source.
 * The element around a source tells what it stands for.
 */
export function showSources(tree: Root, isMeant = (_atom: Element, _parent: Nodes) => true): void {
  rewriteElements(tree, (atom, parent) => {
    const source = sourceOf(atom)
    if (!source || !isMeant(atom, parent)) return
    const { dataType, tex, name, wrapped } = atom.properties
    const lines = source.split('\n').flatMap((line) => [element('br'), text(line)])
    const shown = element('span', { dataSource: dataType, tex, name, wrapped }, lines.slice(1))
    if (dataType === 'block-tex') return element('p', { dir: 'auto' }, [shown])
    if (dataType !== 'footnote') return shown
    const [content] = atom.children
    if (!isTag(content, 'p')) return
    content.children.unshift(shown, text(' '))
    return content
  })
}

const LATEX_SOURCES: Partial<Record<string, string>> = {
  command: 'command',
  environment: 'environment',
  group: 'group',
  label: 'raw',
  symbol: 'symbol',
}

/** The attribute of a description item's term that a copy shows in its line. */
export const SHOWN_TERM = 'data-shown-term'

/** Gives what only LaTeX documents and scripts have the form of other documents, or shows its source. */
export function adoptAtom(atom: Element): void {
  const { properties } = atom
  if (properties.dataType === 'note') atom.children = [text(`[[${attribute(atom, 'note')}]]`)]
  if (isTag(atom, 'dl')) atom.children.forEach(showTerm)
  if (/^(lstlisting|minted)$/.test(attribute(atom, 'dataType'))) return adoptListing(atom)
  const key = LATEX_SOURCES[String(properties.dataType)]
  if (properties.dataType === 'citation' && properties.id) {
    const ids = attribute(atom, 'id').split(',')
    properties.name = ids.map((id) => `@${id.trim()}`).join(';')
    properties.id = undefined
  } else if (key && properties.name !== 'label') {
    atom.children = [text(attribute(atom, key))]
  }
}

function adoptListing(atom: Element): void {
  const language = attribute(atom, 'language').toLowerCase()
  const className = language && language !== 'text' ? [`language-${language}`] : undefined
  atom.children = [element('code', { className }, [text(attribute(atom, 'content'))])]
  atom.tagName = 'pre'
  atom.properties = {}
}

function showTerm(item: Nodes): void {
  const [line] = isTag(item, 'li') ? item.children : []
  const term = isTag(item, 'li') && attribute(item, 'attribute')
  if (!term || !isTag(line, 'p')) return
  const [first] = line.children
  const isShown = isTag(first, 'span') && first.properties.dataShownTerm !== undefined
  if (!isShown) line.children.unshift(element('strong', {}, [text(term)]), text(' '))
}

/** Scripts have neither nodes for sources nor breaks within a line. */
export function writeSources(tree: Root): void {
  rewriteElements(tree, (node) => void adoptAtom(node))
  showSources(tree)
  rewriteElements(tree, (node) => {
    if (!isTag(node, 'span') || !node.properties.dataSource) return
    const words = node.children.map((child) => (isTag(child, 'br') ? text(' ') : child))
    return element('span', {}, words)
  })
}

/** LaTeX cites by a command, and has no names for its notes. */
export function citeInLatex(tree: Root): void {
  const isNote = ({ properties }: Element) =>
    properties.dataType === 'reference' || properties.dataType === 'footnote'
  showSources(tree, isNote)
  rewriteElements(tree, (node) => {
    if (node.properties.dataType === 'note') adoptAtom(node)
    if (node.properties.dataType !== 'citation' || node.properties.id !== undefined) return
    const ids = attribute(node, 'name').split(';')
    const id = ids.map((name) => name.trim().replace(/^@/, '')).join(',')
    return element('span', { dataType: 'citation', name: 'cite', id })
  })
}

/** Items and quotations hold the source of a formula. The repair would put the formula itself outside. */
export function showHeldFormulas(tree: Root): void {
  showSources(
    tree,
    (atom, parent) => isTag(parent, 'blockquote', 'li') && atom.properties.dataType === 'block-tex',
  )
}

/** Undoes `showSources` for every source that still reads as one. */
export function restoreAtoms(tree: Root): void {
  rewriteElements(tree, (node) => {
    if (isTag(node, 'p')) return restoreBlock(node)
    if (!isTag(node, 'span') || !node.properties.dataSource) return
    const atom = atomOf(node)
    // Beside other words a displayed formula is one of their line, and a note's label only words.
    if (!atom || atom.properties.dataType === 'footnote') return element('span', {}, node.children)
    if (atom.tagName === 'span') return atom
    return element('span', { ...atom.properties, dataType: 'inline-tex' }, atom.children)
  })
}

function restoreBlock(paragraph: Element): Element | undefined {
  let line = paragraph
  let isAlone = line.children.length === 1
  // Formatting stands around a source.
  for (let [child] = line.children; isFormatting(child); [child] = line.children) {
    line = child
    isAlone &&= line.children.length === 1
  }
  const [first, next] = line.children
  const atom = isTag(first, 'span') ? atomOf(first) : undefined
  if (atom?.properties.dataType === 'block-tex') return isAlone ? atom : undefined
  if (atom?.properties.dataType !== 'footnote') return
  line.children.shift()
  if (next?.type === 'text') next.value = next.value.trimStart()
  atom.children = [paragraph]
  return atom
}

const isFormatting = (node?: Nodes): node is Element =>
  node?.type === 'element' && !node.properties.dataSource

function atomOf(shown: Element): Element | undefined {
  const dataType = attribute(shown, 'dataSource')
  const { tex, name, wrapped } = shown.properties
  const isBlock = dataType === 'block-tex' || dataType === 'footnote'
  const atom = element(isBlock ? 'div' : 'span', { dataType, tex, name, wrapped })
  if (!takeSource(atom, shown)) return
  // Previews and the search read only text.
  labelAtom(atom)
  return atom
}

/** False for words that are no longer a source, such as half a formula. */
function takeSource(atom: Element, { children }: Element): boolean {
  const written = children.map((child) => (child.type === 'text' ? child.value : '\n')).join('')
  if (written === sourceOf(atom)) return true
  const [opening, closing] = fencesOf(atom) ?? []
  const isWhole = opening && closing && written.startsWith(opening) && written.endsWith(closing)
  if (!isWhole || !children.every((child) => child.type === 'text' || isTag(child, 'br'))) {
    return false
  }
  const value = written.slice(opening.length, -closing.length)
  const key = valueKey(atom)
  if (!value.trim() || (key === 'tex' ? /\$/ : /[[\]()]/).test(value)) return false
  atom.properties[key] = value
  return true
}

const valueKey = ({ properties }: Element) =>
  properties.dataType === 'block-tex' || properties.dataType === 'inline-tex' ? 'tex' : 'name'

export function sourceOf(atom: Element): string | undefined {
  return fencesOf(atom)?.join(attribute(atom, valueKey(atom)))
}

function fencesOf(atom: Element): [opening: string, closing: string] | undefined {
  switch (atom.properties.dataType) {
    case 'block-tex':
      return ['$$\n', '\n$$']
    case 'inline-tex':
      return attribute(atom, 'tex').includes('$') ? ['$$ ', ' $$'] : ['$', '$']
    case 'reference':
      return ['[^', ']']
    case 'footnote':
      return ['[^', ']:']
    case 'citation':
      return atom.properties.wrapped === 'true' ? ['[( ', ' )]'] : ['[', ']']
  }
}
