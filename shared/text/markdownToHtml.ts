/*
 * Turns Markdown into an HTML string. Too dense a text is cut and deep nesting stopped before the
 * parser sees either. Steps on the Markdown tree then keep what rendering would drop or change,
 * and one on the HTML tree completes links and header cells. What was cut off arrives as escaped
 * HTML and is appended without passing through the converter.
 */
import type { Root as HtmlRoot } from 'hast'
import type { Construct, Extension } from 'micromark-util-types'
import type { Association, PhrasingContent, Root as MarkdownRoot } from 'mdast'
import rehypeStringify from 'rehype-stringify'
import remarkGfm from 'remark-gfm'
import remarkParse from 'remark-parse'
import remarkRehype from 'remark-rehype'
import { unified } from 'unified'
import { visit } from 'unist-util-visit'
import { keepAddressMarks } from './addressMarks'
import { isMostlyPadding } from './isMostlyPadding'
import { limitMarks } from './limitMarks'
import { asMarkup, markupTags } from './embeddedHtml'
import { limitNesting } from './limitNesting'
import { limitPieces } from './limitPieces'
import { shownText } from './shownText'
import { keepTildeLines } from './tildeLines'
import { goesOn, writtenNumber } from './writtenNumbers'

/** What is no markup to the viewer is none here, such as the names in "Dear <husband>". */
function keepBracketedWords(tree: MarkdownRoot): void {
  // Collected from the whole tree first: an inline `<b>` and its `</b>` are separate nodes, and
  // only the closing one makes the name count.
  const tags = markupTags(tree)
  visit(tree, 'html', (node, index, parent) => {
    const markup = asMarkup(node.value, tags)
    if (markup) node.value = markup
    else if (parent && index !== undefined) {
      const text = { type: 'text' as const, value: node.value }
      const isBlock = ['root', 'blockquote', 'listItem'].includes(parent.type)
      parent.children.splice(index, 1, isBlock ? { type: 'paragraph', children: [text] } : text)
    }
  })
}

/**
 * The `^` keeps a note `[^a]` apart from an address `[a]`.
 */
const nameOf = ({ type, identifier }: Association & { type: string }) =>
  (type.startsWith('footnote') ? '^' : '') + identifier

/** An address or a note that nothing refers to would not be shown. */
function keepUnusedDefinitions(tree: MarkdownRoot, { value }: { value: unknown }): void {
  const used = new Set<string>()
  visit(tree, ['linkReference', 'imageReference', 'footnoteReference'], (node) => {
    if ('identifier' in node) used.add(nameOf(node))
  })
  visit(tree, (node, index, parent) => {
    if (node.type !== 'definition' && node.type !== 'footnoteDefinition') return
    // `delete` succeeds once for each name, so of two definitions of a used `[a]` the first stays
    // and the second becomes text.
    if (!parent || index === undefined || used.delete(nameOf(node))) return
    const { start, end } = node.position ?? {}
    const source = String(value).slice(start?.offset, end?.offset)
    parent.children[index] = { type: 'paragraph', children: [{ type: 'text', value: source }] }
  })
}

function keepNumbers(tree: MarkdownRoot, { value }: { value: unknown }): void {
  const source = String(value)
  visit(tree, 'list', (list, index, parent) => {
    if (!list.ordered || !parent || index === undefined) return
    const { children } = list
    const next = children.findIndex(
      (item, at) => at > 0 && !goesOn(children[at - 1]!, item, source),
    )
    if (next < 0) return
    const rest = children.splice(next)
    // Placed right behind, where the visit comes next and can split it again. If the fourth item
    // does not go on, `next` is 3: three items stay and the others move here.
    parent.children.splice(index + 1, 0, {
      ...list,
      start: writtenNumber(rest[0]!, source),
      children: rest,
    })
  })
}

function keepLineBreaks(tree: MarkdownRoot): void {
  visit(tree, 'text', (node, index, parent) => {
    if (!parent || index === undefined) return
    // Two lines give break, text, break, text; `slice` drops the leading break.
    const nodes = node.value
      .split(/\r\n?|\n/)
      .flatMap((value): PhrasingContent[] => [{ type: 'break' }, { type: 'text', value }])
      .slice(1)
    parent.children.splice(index, 1, ...nodes)
    return index + nodes.length
  })
}

function keepShortRows(tree: MarkdownRoot): void {
  visit(tree, 'table', (table) => {
    // Rows are padded to the length of `align`; without it each has just its own cells, but
    // columns lose their alignment. A header of 100 cells above 50 rows of one qualifies: 5100
    // exceeds 1000 + 4 * 150.
    if (isMostlyPadding(table)) table.align = null
  })
}

function markLinksAndHeaders(tree: HtmlRoot): void {
  visit(tree, 'element', (element) => {
    const { tagName, properties } = element
    if (tagName === 'th') properties.id = shownText(element).toLowerCase().replaceAll(' ', '_')
    // Links within the page, such as those of footnotes, stay in the same window. Links in
    // embedded HTML are raw nodes here, not elements, and are not changed.
    if (tagName === 'a' && !String(properties.href).startsWith('#')) {
      properties.target = '_blank'
      properties.rel = ['noopener', 'noreferrer']
    }
  })
}

const isLinkSearch = ({ name }: Construct) => name?.endsWith('Autolink') ?? false

/** It looks back over the whole paragraph at each word, and the tree's links are found afterwards. */
function withoutLinkSearch({ text, ...others }: Extension): Extension {
  const kept = Object.entries(text ?? {}).map(([code, constructs]) => [
    code,
    [constructs ?? []].flat().filter((construct) => !isLinkSearch(construct)),
  ])
  return { ...others, text: Object.fromEntries(kept) }
}

/**
 * The order matters: the steps before `remarkRehype` need the Markdown tree, and line breaks come
 * after the steps that insert source text, to split that too. Both `allowDangerousHtml` are
 * needed: the first keeps embedded HTML in the tree, the second writes it unescaped.
 */
const converter = unified()
  .use(remarkParse)
  .use(remarkGfm, { singleTilde: false })
  .use(() => keepBracketedWords)
  .use(() => keepUnusedDefinitions)
  .use(() => keepNumbers)
  .use(() => keepLineBreaks)
  .use(() => keepShortRows)
  .use(remarkRehype, { allowDangerousHtml: true })
  .use(() => markLinksAndHeaders)
  .use(rehypeStringify, { allowDangerousHtml: true })

/**
 * Scripts become visible text, but other HTML passes: sanitise the result before showing it. Of a
 * text that is hardly anything but marks, `mostPieces` are drawn.
 */
export function markdownToHtml(text: string, mostPieces?: number): string {
  const { drawn, rest } = limitPieces(text, 'md', mostPieces)
  const source = limitNesting(drawn)
  // A copy for each text, as `keepAddressMarks` holds offsets into this very `source`. Added last,
  // it finds the extensions of `remarkGfm` already registered. Later extensions are tried first,
  // so marks in addresses are taken before `limitMarks` counts them.
  const ownConverter = converter().use(function () {
    const extensions = this.data('micromarkExtensions') ?? []
    this.data('micromarkExtensions', [
      ...extensions.map(withoutLinkSearch),
      limitMarks(),
      keepTildeLines(),
      keepAddressMarks(source),
    ])
  })
  return String(ownConverter.processSync(source)) + rest
}
