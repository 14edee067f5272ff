/*
 * Turns the editor's HTML into LaTeX in two stages. First, passes over the parsed tree change it
 * in place, so that arguments, sources, dashes and quotation marks suit TeX. Then a recursive walk
 * writes each block as text, and the container methods decide what stands between blocks: a line
 * break, a blank line or an alignment command. The walk also records needed packages in the shared
 * preamble, so the preamble's text may only be read once the body is written.
 */
import type { Element, Parents } from 'hast'
import { attribute, element, isTag, parseHtml, rewriteElements } from '../html/tree'
import { curlQuotesIn, isTypewriter } from './quotationMarks'
import { handleFragileInFrame, hasShorthands } from './sourceText'
import { LIST_TAGS, needsBlankLine, needsLineBreak, SECTION_NAMES } from './vocabulary'
import { typeOf, withLigatures } from './vocabulary'
import { endSources } from './writer/endSources'
import { childElements, environment } from './writer/environment'
import { formatInlines, formatLine, formatOption, overlayIn } from './writer/inlines'
import { formatBlockTex, formatLstlisting, formatMinted, formatPre } from './writer/mathAndCode'
import { Preamble } from './writer/preamble'
import { splitTitle } from './writer/splitArguments'
import { formatTable, tableStyle } from './writer/tables'

const FLUSH_LEFT = '\\RaggedRight'
/**
 * `value` is looked for in a style, `command` switches the alignment from that point on, and
 * `name` is the environment for a whole container.
 */
const ALIGNMENTS = [
  { value: 'center', command: '\\Centering', name: 'Center' },
  { value: 'justify', command: '\\justifying', name: 'justify' },
  { value: 'right', command: '\\RaggedLeft', name: 'FlushRight' },
  { value: 'left', command: FLUSH_LEFT, name: 'FlushLeft' },
]
/**
 * Containers that leave the current alignment in force, as their own content can follow it or
 * change it.
 */
const INHERITING = ['fragment', 'command-fragment', 'text-align-env']
/**
 * Turned round, from tag to environment name. Were two names to share a tag, the later one would
 * win.
 */
const LIST_NAMES = new Map([...LIST_TAGS].map(([name, tag]) => [tag, name]))

/**
 * Matches the style as text, so it needs exactly one blank after the colon. Gives undefined if the
 * block sets no alignment.
 */
function ownAlignment(node: Element): string | undefined {
  const style = node.tagName === 'table' ? tableStyle(node) : attribute(node, 'style')
  return ALIGNMENTS.find(({ value }) => style.includes(`text-align: ${value}`))?.command
}

/** Once a level has an alignment command, an unaligned block has to undo it. */
function formatTextAlign(node: Element, current?: string): string | undefined {
  const inherits = node.tagName === 'figcaption' || INHERITING.includes(typeOf(node))
  // After a centred A, a plain paragraph C gets `\RaggedRight`, while a fragment keeps
  // `\Centering`. With no current alignment, the result stays undefined and no command is written.
  return ownAlignment(node) ?? (current && (inherits ? current : FLUSH_LEFT))
}

/** A group right below `\begin{…}` would be read as the environment's argument. */
function checkGroupOnFirstLine(body: string): string {
  return body.startsWith('{') ? `\n${body}` : body
}

/**
 * Searches the whole subtree. A `pre` is found through the `code` inside it, and inline code
 * counts too.
 */
function holdsCode(node: Element): boolean {
  if (node.tagName === 'code' || ['minted', 'lstlisting'].includes(typeOf(node))) return true
  return childElements(node).some(holdsCode)
}

const HEADINGS = ['section', 'chapter', 'part', 'latex-paragraph', 'latex-subparagraph']

const isTitle = (node: Element) => node.tagName === 'figcaption' || HEADINGS.includes(typeOf(node))

/**
 * Elements whose content is written between the braces of a command, where verbatim text cannot
 * stand.
 */
const isArgument = (node: Element) =>
  isTitle(node) ||
  Boolean(attribute(node, 'dataMulticolumn')) ||
  typeOf(node) === 'command-fragment-arg'

/** Whether the lists of contents and figures repeat the title. A short form would take its place there. */
const isListed = (node: Element) =>
  isTitle(node) && !attribute(node, 'attribute') && attribute(node, 'numbered') !== 'false'

/** Slides and some tables are read as an argument as well. */
const mayBeArgument = (node: Element) =>
  isArgument(node) || node.tagName === 'table' || typeOf(node) === 'fragment'

/** Of letters and CVs. TeX would end their argument at an empty line, and not print it. */
const TAKES_NO_PARAGRAPHS = /^(?:opening|closing|encl|cv\w+)$/

/**
 * A run of empty lines becomes a single one that TeX can print: for `closing`, `a`, an empty line
 * and `b` become `a\\`, `\leavevmode\\` and `b`.
 */
const withoutParagraphs = (text: string, lineBreak: string) =>
  text.trim().replace(/\n(?:[ \t]*\n)+/g, `${lineBreak}\n\\leavevmode${lineBreak}\n`)

/**
 * The lookahead keeps longer names such as `\footnotesize` from matching. The anchor keeps a
 * command that already has its `\protect` from getting a second one.
 */
const NOTE = /^\\footnote(?:mark)?(?![a-zA-Z@])/

/**
 * In the argument of a command, TeX refuses `\verb`, and a link's address needs its escapes. In a listed
 * title, it refuses a plain footnote.
 */
function adaptArguments(tree: Parents): Parents {
  rewriteElements(tree, (node) => {
    if (!mayBeArgument(node)) return
    rewriteElements(node, (child, parent) => {
      if (child.tagName === 'a') child.properties.inArgument = true
      if (isListed(node) && NOTE.test(attribute(child, 'command')))
        child.properties.command = `\\protect${attribute(child, 'command')}`
      // Code in a `pre` stays as it is, since it is written as a verbatim block and not as
      // `\verb`.
      if (isArgument(node) && child.tagName === 'code' && !isTag(parent, 'pre'))
        return element('span', { dataType: 'texttt' }, child.children)
    })
  })
  return tree
}

/** Gives text the marks and dashes that TeX would print, which a later reading would find. */
function typeset(parent: Parents, inTypewriter = false): void {
  // Text below a typewriter element is only flagged, however deep it lies, because its dashes and
  // marks have to stay literal.
  for (const node of parent.children) {
    if (node.type === 'element') typeset(node, inTypewriter || isTypewriter(node))
    else if (node.type !== 'text') continue
    else if (inTypewriter) node.data = { isTypewriter: true }
    else node.value = withLigatures(node.value)
  }
}

/** Writes the editor's HTML and a preamble as one document, adding the packages that it needs. */
export class LatexFormatter {
  /**
   * Replaced at the start of each `format` call. The methods below write into it, so it belongs to
   * one document at a time.
   */
  private preamble = new Preamble('', new Set())

  /** `givenFormulas` came with the preamble, so they need no package that it lacks. */
  format(html: string, preamble: string, givenFormulas = new Set<string>()): string {
    // Has to come first: `endSources` needs its tokenizer, and each block may add packages to it.
    this.preamble = new Preamble(preamble, givenFormulas)
    const tree = adaptArguments(parseHtml(html))
    endSources(tree, this.preamble.tokenizer)
    typeset(tree)
    // With shorthands, a straight mark can be part of a letter such as an umlaut, so it must not
    // be curled.
    if (!hasShorthands(preamble)) curlQuotesIn(tree)
    // Kept apart from the line below, which reads the preamble's text: only writing the body
    // reveals which packages are missing.
    const body = this.formatChildren(tree).trimStart()
    return `${this.preamble.text}\n${environment('document', '', body)}`
  }

  /** The blocks of a container that give any text. */
  private consume(container: Parents) {
    // Blocks without a form in LaTeX give undefined and drop out, while an empty string stays as
    // an empty line. Neighbours are looked up among all siblings, including those that drop out.
    return childElements(container).flatMap((node, index, siblings) => {
      const text = this.formatBlock(node)
      if (text === undefined) return []
      // Any written block asks for it, even if nothing is aligned.
      this.preamble.checkAndAddPackage('ragged2e')
      const next = siblings[index + 1]
      // Two boxes of half a line each would not fit on it with a blank between them.
      const isJoined = attribute(node, 'joined') === 'true' && typeOf(next) === 'fragment'
      // Where lines are centred, TeX refuses to end an empty one.
      const lineBreak = node.properties.emptyLine ? '\\leavevmode\\\\' : '\\\\'
      // A `%` hides the end of the line, which TeX would otherwise read as a blank between the two
      // boxes.
      const lineEnd = needsLineBreak(node, next) ? lineBreak : isJoined ? '%' : ''
      return [{ node, text, lineEnd, isApart: needsBlankLine(siblings[index - 1], node) }]
    })
  }

  private formatChildren(container: Parents): string {
    const lines: string[] = []
    // Starts undefined for each container, so a nested one writes its own command even where the
    // outer alignment is the same.
    let current: string | undefined
    for (const { node, text, lineEnd, isApart } of this.consume(container)) {
      const command = formatTextAlign(node, current)
      // TeX aligns a paragraph by the setting in force at its end, so a blank line has to close
      // the last one before the command. Centred A and B before a plain C give `B\\`, an empty
      // line, `\RaggedRight`, then C. If the last line is already empty, no second one is added.
      if (command !== current) lines.push(lines.at(-1) === '' ? String(command) : `\n${command}`)
      else if (isApart) lines.push('')
      current = command
      lines.push(text + lineEnd)
    }
    return lines.join('\n')
  }

  /**
   * Gives undefined for tags and types it does not know, which both callers skip.
   */
  private formatBlock(node: Element): string | undefined {
    const listName = LIST_NAMES.get(node.tagName)
    if (listName) {
      const items = childElements(node).map((item) => this.formatListItem(item))
      return environment(listName, attribute(node, 'attribute'), items.join('\n'))
    }
    switch (node.tagName) {
      case 'p': {
        const [, heading] = /^latex-((?:sub)?paragraph)$/.exec(typeOf(node)) ?? []
        return heading ? this.formatTitled(heading, node) : formatLine(node, this.preamble)
      }
      case 'h1':
      case 'h2':
      case 'h3':
        // The digit of the tag picks the name: `h2` gives index 1, the second of `SECTION_NAMES`.
        return `\n${this.formatHeading(SECTION_NAMES[Number(node.tagName[1]) - 1] ?? '', node)}`
      case 'figcaption':
        return node.children.length > 0 ? this.formatTitled('caption', node) : ''
      case 'pre':
        return formatPre(node)
      case 'table':
        return formatTable(node, this.preamble)
      case 'div':
      case 'hr':
        return this.formatTyped(node)
    }
  }

  private formatTyped(node: Element): string | undefined {
    switch (typeOf(node)) {
      case 'make-title':
        return `\\maketitle${attribute(node, 'attribute')}`
      case 'table-of-contents':
        return `\\tableofcontents${attribute(node, 'attribute')}`
      case 'page-break':
        return `\\pagebreak${attribute(node, 'attribute')}`
      case 'new-page':
        return `\\newpage${attribute(node, 'attribute')}`
      case 'chapter':
        // `\chapter` does not exist in every class, so the preamble is adapted before the heading
        // is written.
        this.preamble.checkAndAddChapters()
        return this.formatHeading('chapter', node)
      case 'part':
        return this.formatHeading('part', node)
      case 'block-tex':
        return formatBlockTex(node, this.preamble)
      case 'lstlisting':
        return formatLstlisting(node, this.preamble)
      case 'minted':
        return formatMinted(node, this.preamble)
      case 'text-align-env':
        return this.formatTextAlignEnv(node)
      case 'fragment':
        return this.formatFragment(node)
      case 'command-fragment':
        return this.formatCommandFragment(node)
    }
  }

  /**
   * What cannot stand in a title follows on lines of its own. If `\x` holds an `\item`, a heading
   * of `b` and `\x{a}` becomes `\section{b}` with `\x{a}` below it.
   */
  private formatTitled(command: string, node: Element): string {
    const [title = '', ...below] = splitTitle(node, this.preamble).map((part) =>
      formatInlines(part, this.preamble),
    )
    return [`\\${command}${attribute(node, 'attribute')}{${title}}`, ...below].join('\n')
  }

  /**
   * Anything but `true`, even a missing attribute, gives the starred form without a number.
   */
  private formatHeading(name: string, node: Element): string {
    return this.formatTitled(attribute(node, 'numbered') === 'true' ? name : `${name}*`, node)
  }

  private formatListItem(item: Element): string {
    // Unlike in `consume`, the separator is put before a block: paragraphs b and c give `b`, then
    // `\\c` on the next line.
    const parts = childElements(item).flatMap((node, index, siblings) => {
      const text = this.formatBlock(node)
      if (text === undefined) return []
      if (needsBlankLine(siblings[index - 1], node)) return `\n${text}`
      return needsLineBreak(siblings[index - 1], node) ? `\\\\${text}` : text
    })
    // An overlay such as `<2->` has to stand between `\item` and its option, so it is taken out of
    // the first block.
    const overlay = overlayIn(childElements(item)[0])
    return `\\item${overlay}${formatOption(item)} ${parts.join('\n')}`
  }

  private formatTextAlignEnv(node: Element): string {
    // `consume` asks for the package only if there are blocks, but the environment needs it even
    // when empty.
    this.preamble.checkAndAddPackage('ragged2e')
    const wanted = attribute(node, 'dataTextAlign')
    const name = ALIGNMENTS.find(({ value }) => wanted.includes(value))?.name ?? 'FlushLeft'
    const lines = this.consume(node).map(({ node: child, text, lineEnd, isApart }) => {
      const command = ownAlignment(child)
      // The `\par` stands inside the group, since the alignment would be forgotten before the
      // paragraph ends otherwise.
      if (command && text) return `{${command} ${text}\\par}`
      return (isApart ? '\n' : '') + text + lineEnd
    })
    // Leading empty lines go first, then one is put back if the body opens with a group.
    const body = lines.join('\n').replace(/^\n+/, '')
    return environment(name, attribute(node, 'attribute'), checkGroupOnFirstLine(body))
  }

  private formatFragment(node: Element): string {
    const name = attribute(node, 'name')
    // Only an attribute in braces or brackets is kept, over several lines too. `<2>` is dropped.
    const [given = ''] = /^[{[].*[}\]]$/s.exec(attribute(node, 'attribute').trim()) ?? []
    // Beamer reads a frame's body as an argument, where verbatim text fails unless the frame is
    // `fragile`.
    const args = name === 'frame' && holdsCode(node) ? handleFragileInFrame(given) : given
    return environment(name, args, checkGroupOnFirstLine(this.formatChildren(node)))
  }

  private formatCommandFragment(node: Element): string {
    const name = attribute(node, 'name')
    // Much of a CV is printed in cells, whose row would end at `\\`.
    const lineBreak = name.startsWith('cv') ? '\\newline' : '\\\\'
    const args = childElements(node).map((box) => {
      // Uses `consume` directly, so no alignment command gets into an argument.
      const lines = this.consume(box).map(
        ({ text, lineEnd }) => text + (lineEnd === '\\\\' ? lineBreak : lineEnd),
      )
      const text = lines.join('\n')
      return `{${TAKES_NO_PARAGRAPHS.test(name) ? withoutParagraphs(text, lineBreak) : text}}`
    })
    return `\\${name}${attribute(node, 'attribute').trim()}${args.join('')}`
  }
}
