/*
 * Turns the syntax nodes of a container into the block elements of the editor's tree. Inline nodes
 * gather in a run until a line end or a block closes it as a paragraph; blocks are converted one
 * by one and may lead back here for their own content. The scope's level is shared and changeable:
 * an alignment command met while a run is converted alters it for the lines that follow. Line
 * breaks and blank lines are settled only after the loop, when each block's neighbours are known.
 * What the editor cannot model travels as source in a span.
 */
import type { Element } from 'hast'
import { element, isTag, text } from '../../html/tree'
import { isTooDense } from '../drawingCost'
import { handleFragileInFrame } from '../sourceText'
import { type NodeOf, sourceOf, type SyntaxNode, withoutOuterBlanks } from '../syntaxTree'
import { isBlankLine, leavesLineOpen, LIST_TAGS, needsLineBreak, sharesLine } from '../vocabulary'
import { SECTION_NAMES, typeOf } from '../vocabulary'
import { convertArgument, convertInline, lineBreak } from './inlines'
import { convertList } from './lists'
import { convertBlockMath, convertCode } from './mathAndCode'
import { alignmentStyle, div, type DocumentScope, environmentSpan } from './scope'
import { paragraph, type Scope } from './scope'
import {
  ALIGNMENT_COMMANDS,
  ALIGNMENT_ENVIRONMENTS,
  FRAGMENT_ENVIRONMENTS,
  isBlockCommand,
  isFragmentCommand,
  isTabular,
} from './signatures'
import { convertTabular } from './tables'

/**
 * Of several blank lines in a row the last one stays, since each of the others has a blank line
 * behind it.
 */
function collapseBlankLines(blocks: Element[]): Element[] {
  return blocks.filter((block, index) => !isBlankLine(block) || !isBlankLine(blocks[index + 1]))
}

/**
 * Expects blank lines to be collapsed already: it looks at direct neighbours only, so of two blank
 * lines after a heading the second would remain.
 */
function trimSection(blocks: Element[]): Element[] {
  const besideSection = (index: number) =>
    typeOf(blocks[index - 1]) === 'section' || typeOf(blocks[index + 1]) === 'section'
  return blocks.filter((block, index) => !isBlankLine(block) || !besideSection(index))
}

const isAlignment = (node?: SyntaxNode) =>
  node?.kind === 'command' && ALIGNMENT_COMMANDS.has(node.name)
/**
 * Tells whether a block has taken up the alignment command in front of it; a table counts even
 * without a style.
 */
const carriesAlignment = (block?: Element) =>
  Boolean(block?.properties.style) || block?.tagName === 'table'

/** A line whose own alignment the formatter has confined to a group. */
function readAlignedLine(run: SyntaxNode[]): { align: string; line: SyntaxNode[] } | undefined {
  const [group, ...others] = run
  if (group?.kind !== 'group' || others.length > 0) return undefined
  const [command, ...line] = group.content
  const end = line.pop()
  // From `{\centering One\par}` the command and the final `\par` are taken off and "One" is left
  // as the line. A block inside the group rules this reading out.
  if (command?.kind !== 'command' || end?.source !== '\\par' || line.some(isBlock)) return undefined
  const align = ALIGNMENT_COMMANDS.get(command.name)
  return align ? { align, line: withoutOuterBlanks(line) } : undefined
}

/** A container's nodes as blocks: each line is a paragraph, and each blank line an empty one. */
export function convertContent(nodes: SyntaxNode[], document: DocumentScope, isAligned = false) {
  const { colorOf, hasShorthands, paragraphEnds } = document
  // Each container starts with a level of its own, so an alignment command inside it does not
  // reach the text around it.
  const scope: Scope = { level: { align: '' }, colorOf, hasShorthands, paragraphEnds }
  const blocks: Element[] = []
  // Lines that ended in a plain `\\` which has not been written into them. Whether they need it
  // depends on the block that follows.
  const ended = new Set<Element>()
  let run: SyntaxNode[] = []

  function endRun(end?: NodeOf<'linebreak'>) {
    const nodes = withoutOuterBlanks(run)
    const aligned = isAligned ? readAlignedLine(nodes) : undefined
    // This has to come before the paragraph is made: an alignment command within the run changes
    // the scope's level during the conversion, and the paragraph is built with that level.
    const content = convertInline(aligned?.line ?? nodes, scope)
    const isRestorable = !end?.option && leavesLineOpen(content)
    if (end && !isRestorable) content.push(lineBreak('\\', end.option))
    const line = paragraph(content, aligned ? { ...scope, level: aligned } : scope)
    if (end && isRestorable) ended.add(line)
    // A run that holds only an alignment command leaves no content and so no paragraph, but its
    // effect on the level remains.
    if (content.length > 0) addBlocks([line])
    run = []
  }
  function addBlocks(added: Element[]) {
    const { level } = scope
    // A box has no alignment of its own, so an empty line in front of it carries the command.
    const isBox = typeOf(added[0]) === 'fragment'
    if (level.isPending && isBox) blocks.push(paragraph([text('')], scope))
    if (isBox || added.some(carriesAlignment)) level.isPending = false
    blocks.push(...added)
  }

  const inner = withoutOuterBlanks(nodes)
  for (const [index, node] of inner.entries()) {
    // Only `\\` ends the line here; a line break of another name falls through to the run and
    // stays inside its paragraph.
    if (node.kind === 'linebreak' && node.name === '\\') endRun(node)
    else if (node.kind === 'softbreak') endRun()
    else if (isBlock(node)) {
      endRun()
      // After a line of text, the formatter sets an alignment command off with a blank line.
      const isOwnBlank = ended.has(blocks.at(-1)!) && isAlignment(inner[index + 1])
      if (node.kind !== 'parbreak' || !isOwnBlank) addBlocks(convertBlock(node, scope) ?? [])
      const box = blocks.at(-1)
      // Joined means that the environment follows directly, without even a blank node in between.
      if (box && typeOf(box) === 'fragment' && inner[index + 1]?.kind === 'environment')
        box.properties.joined = 'true'
    } else run.push(node)
  }
  // The last line has no node behind it that would end it.
  endRun()

  // Between lines of text, the formatter writes a plain `\\` by itself.
  blocks.forEach((block, index) => {
    const next = blocks[index + 1]
    // In these cases the break is left out of the tree; in the others it is put back at the end of
    // its line.
    const isRestored = !next || isBlankLine(next) || needsLineBreak(block, next)
    if (ended.has(block) && !isRestored) block.children.push(lineBreak('\\'))
    if (!sharesLine(block, next)) return
    for (const table of [block, next!]) if (isTag(table, 'table')) table.properties.joined = 'true'
  })
  // Both filters run after the loop above, which still has to see every blank line as a neighbour.
  return trimSection(collapseBlankLines(blocks))
}

function isBlock(node: SyntaxNode): boolean {
  if (node.kind === 'command') return isBlockCommand(node.name)
  // A formula within the line is inline; the other kinds of mathematics stand as blocks.
  if (node.kind === 'math') return node.name !== 'math'
  return node.kind === 'environment' || node.kind === 'code' || node.kind === 'parbreak'
}

function convertBlock(node: SyntaxNode, outer: Scope): Element[] | undefined {
  if (!isBlock(node)) return undefined
  // The level is copied as well, so that an alignment command inside a title, for instance,
  // changes this block alone and not the lines after it.
  const scope = { ...outer, level: { ...outer.level } }
  const asSource = () => paragraph([environmentSpan(node.source)], scope)
  switch (node.kind) {
    case 'command':
      return [convertBlockCommand(node, scope)]
    case 'environment': {
      // The result may be one element or several, or undefined for an environment that has to
      // travel as source.
      const blocks = [convertEnvironment(node, scope) ?? asSource()].flat()
      return isTooDense(blocks, node.source) ? [asSource()] : blocks
    }
    case 'math':
      return [convertBlockMath(node) ?? asSource()]
    case 'code':
      return [convertCode(node)]
    default:
      // Only a paragraph break is left here. Its empty text makes it a blank line.
      return [paragraph([text('')], scope)]
  }
}

/** The editor's containers are never empty. */
function containerBody(nodes: SyntaxNode[], scope: Scope, isAligned = false): Element[] {
  const blocks = convertContent(nodes, scope, isAligned)
  return blocks.length > 0 ? blocks : [element('p')]
}

function convertBlockCommand(node: NodeOf<'command'>, scope: Scope): Element {
  const attribute = sourceOf(node.options) || undefined
  if (isFragmentCommand(node.name)) {
    // Each group becomes a container of its own, and their number is kept beside them.
    const boxes = node.groups.map(({ content }) =>
      div('command-fragment-arg', {}, containerBody(content, scope)),
    )
    return div('command-fragment', { dataArgs: boxes.length, name: node.name, attribute }, boxes)
  }

  // `section*` becomes "section" and, as the two names then differ, numbered is "false".
  const name = node.name.replace('*', '')
  const numbered = String(name === node.name)
  // Read before the title is converted, because an alignment command in the title changes the
  // level. Paragraph headings use this earlier style, while sections take the style as it is
  // afterwards, so `\section{\centering A}` aligns its own heading.
  const styleBefore = alignmentStyle(scope)
  const inCaption = name === 'caption'
  const title = convertArgument(node.groups[0]?.content, { ...scope, inCaption })
  switch (name) {
    case 'maketitle':
      return div('make-title', { attribute })
    case 'tableofcontents':
      return div('table-of-contents', { attribute })
    case 'pagebreak':
    case 'newpage':
      return element('hr', { dataType: name === 'newpage' ? 'new-page' : 'page-break', attribute })
    case 'caption':
      return element('figcaption', { attribute }, title)
    case 'chapter':
    case 'part':
      return div(name, { numbered, attribute }, title)
    case 'paragraph':
    case 'subparagraph':
      return element('p', { dataType: `latex-${name}`, style: styleBefore, attribute }, title)
    default: {
      const properties = { dataType: 'section', numbered, attribute, style: alignmentStyle(scope) }
      // The first of the section names gives h1, the second h2 and so on.
      return element(`h${SECTION_NAMES.indexOf(name) + 1}`, properties, title)
    }
  }
}

function holdsCode(node: SyntaxNode): boolean {
  if (node.kind === 'code' || node.kind === 'verb') return true
  return (node.kind === 'environment' || node.kind === 'group') && node.content.some(holdsCode)
}

/** Undefined when the environment has to travel as source. */
function convertEnvironment(
  node: NodeOf<'environment'>,
  scope: Scope,
): Element | Element[] | undefined {
  const { name, content } = node
  const args = sourceOf(node.args)

  const listTag = LIST_TAGS.get(name)
  // The list gets the block conversion handed in, so that blocks inside its items are treated as
  // they are here.
  if (listTag) return convertList(listTag, node, scope, convertBlock)
  if (isTabular(name)) return convertTabular(node, scope)

  const dataTextAlign = ALIGNMENT_ENVIRONMENTS.get(name)
  if (dataTextAlign) {
    // Only inside an alignment environment may a line carry its own alignment in a group, which
    // the last argument allows.
    return div('text-align-env', { dataTextAlign }, containerBody(content, scope, true))
  }
  // After an overlay such as `<2>`, the parser takes a slide's arguments for its text.
  if (/^\\begin\{\w+\}</.test(node.source)) return undefined
  if (FRAGMENT_ENVIRONMENTS.has(name) || name.startsWith('quill')) {
    const attribute = name === 'frame' && holdsCode(node) ? handleFragileInFrame(args) : args
    return div('fragment', { name, attribute }, containerBody(content, scope))
  }
}
