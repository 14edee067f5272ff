import type { List, ListItem, Nodes, Paragraph, Parents, Root, Text } from 'mdast'
import { gfmStrikethroughToMarkdown } from 'mdast-util-gfm-strikethrough'
import { gfmTableToMarkdown } from 'mdast-util-gfm-table'
import {
  defaultHandlers,
  toMarkdown,
  type Info,
  type Options,
  type State,
} from 'mdast-util-to-markdown'
import { atomAt, atomSource } from '../inlineAtoms'
import { isEmptyParagraph, lineBreaksBetween } from '../joining'
import type { BlockTex, Footnote, InlineTex, FootnoteMark } from '../nodes'
import { splitLines } from '../splitLines'
import { environmentAt } from '../texEnvironment'

const INDENT = 4

const options: Options = {
  extensions: [gfmTableToMarkdown(), gfmStrikethroughToMarkdown()],
  unsafe: [{ character: '$', inConstruct: 'phrasing', notInConstruct: 'autolink' }],
  handlers: {
    text,
    paragraph,
    list,
    blockTex,
    inlineTex,
    reference,
    citation: atomSource,
    footnotex,
  },
  join: [emptyLinesBetween],
}

export function serializeMarkdown(tree: Root): string {
  return toMarkdown(tree, options)
}

function emptyLinesBetween(earlier: Nodes, later: Nodes, parent: Parents): number {
  // An empty line after a bare marker would end the item.
  const afterBareMarker =
    parent.type === 'listItem' && parent.children[0] === earlier && isEmptyParagraph(earlier)
  return afterBareMarker ? 0 : lineBreaksBetween(earlier, later) - 1
}

function hangingIndent(content: string, width: number): string {
  return content.replace(/\n(?=[^\n])/g, `\n${' '.repeat(width)}`)
}

/** A bare address, whose last marks may belong to the sentence, but not the ";" of "&amp;". */
const escapedAddress =
  /(?<![\p{L}\d/])(?:https?:\/\/|www\.)(?:\\[*_~&]|(?!["<>[\\\]`|])[!-~])*(?:(?<![*_~.,:;!?')])|(?<=&\w+;))/giu

/** A citation that tells a page, as in "@smith [p. 3]", is text here, but not to others. */
const escapedAside = /(@[^\s@]+ )?\\(\[[^[\]\n]*\])(?![([:])/g
const citedId = /(?<![^\s[-])@/

/** A note within the text, as in "^[Aside.]", which may hold marks. In a link, its bracket would end that. */
const escapedNote = /\^\\\[(?!\^|@|\( )/g

/** "[[Page]]", "[!NOTE]", "#tag" and "==mark==" are text here, but more to others. */
const escapedBrackets = /\\\[\\(?=\[(?!\()[^[\]\n@^]+\]\])|\\(?=\[!\w+\](?!:))/g
const escapedLineStart = /^\\(?=#[\p{L}\d]|==[^\s=])/gmu

/** At a line's start, it would be a block and take in the words behind it. */
const escapedComment = /(?<=.)\\<!--(?:(?!-->|<!--).)*-->/g

/** Readers link a bare address with all that stands in it, also a backslash. */
function text(node: Text, parent: Parents | undefined, state: State, info: Info): string {
  return defaultHandlers
    .text(node, parent, state, info)
    .replace(escapedAddress, (address) => address.replace(/\\([*_~]|&(?!\w+;))/g, '$1'))
    .replace(escapedAside, (escaped, cited: string | undefined, aside: string) =>
      (cited || citedId.test(aside)) && !atomAt(aside, 0) ? (cited ?? '') + aside : escaped,
    )
    .replace(escapedNote, (escaped) => (state.stack.includes('link') ? escaped : '^['))
    .replace(escapedBrackets, (escaped) => escaped.replaceAll('\\', ''))
    .replace(escapedLineStart, '')
    .replace(escapedComment, (escaped) => escaped.replace(/\\([!-/:-@[-`{}~])/g, '$1'))
}

/** Others would show one that is escaped. */
const comment = /^<!--(?:(?!-->)[^])*-->$/

export const isVerbatim = (text: string) =>
  comment.test(text) || environmentAt(text, 0)?.length === text.length

function paragraph(node: Paragraph, parent: Parents | undefined, state: State, info: Info): string {
  const [first, next] = node.children
  if (first?.type === 'text' && !next && isVerbatim(first.value)) return first.value
  // A line that begins with a reference and a colon would be a footnote.
  return defaultHandlers.paragraph(node, parent, state, info).replace(/^(\[\^[^\]]*\]):/, '$1\\:')
}

function list(node: List, _parent: unknown, state: State, info: Info): string {
  const items = node.children.map((item, index) => {
    const marker = markerOf(node, item, index)
    // From "100." on, four blanks no longer reach the item's content.
    const indent = node.ordered ? Math.max(INDENT, marker.length + 1) : INDENT
    const content = hangingIndent(state.containerFlow(item, info), indent)
    return /^[^\n]/.test(content) ? `${marker} ${content}` : marker + content
  })
  return items.join('\n')
}

function markerOf({ ordered, start }: List, { checked }: ListItem, index: number): string {
  if (ordered) return `${(start != null && start >= 0 ? start : 1) + index}.`
  if (checked == null) return '*'
  return checked ? '- [x]' : '- [ ]'
}

function blockTex({ value }: BlockTex): string {
  return `$$\n${value.replaceAll('\\\\\n', '\\\\ \n').trim()}\n$$`
}

function inlineTex(node: InlineTex, _parent: unknown, state: State): string {
  const source = atomSource(node)
  if (!state.stack.includes('tableCell')) return source
  // A bar would end the table cell, and the escaped bar is a symbol of its own in TeX.
  return source.replaceAll('\\|', '\\Vert{}').replaceAll('|', '\\|')
}

function reference(node: FootnoteMark): string {
  return atomSource(node).toLowerCase()
}

function footnotex(node: Footnote, parent: Parents | undefined, state: State, info: Info): string {
  const lines = splitLines(node.children).map((children) =>
    paragraph({ type: 'paragraph', children }, parent, state, info).replace(
      /^(&#x20;)+|(&#x20;)+$/g,
      '',
    ),
  )
  return `[^${node.name.toLowerCase()}]: ${hangingIndent(lines.join('\n').trim(), INDENT)}`
}
