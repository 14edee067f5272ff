import { keepAddressMarks } from '@shared/text/addressMarks'
import { limitMarks, lineParagraph } from '@shared/text/limitMarks'
import { keepTildeLines } from '@shared/text/tildeLines'
import type { Root } from 'mdast'
import { fromMarkdown, type Extension as TreeExtension } from 'mdast-util-from-markdown'
import { gfmStrikethroughFromMarkdown } from 'mdast-util-gfm-strikethrough'
import { gfmTableFromMarkdown } from 'mdast-util-gfm-table'
import { mathFromMarkdown } from 'mdast-util-math'
import { gfmStrikethrough } from 'micromark-extension-gfm-strikethrough'
import { gfmTable } from 'micromark-extension-gfm-table'
import { math } from 'micromark-extension-math'
import type { Construct, Extension, State, TokenizeContext } from 'micromark-util-types'
import { atomAt, matchAt } from '../inlineAtoms'

declare module 'micromark-util-types' {
  interface TokenTypeMap {
    inlineAtom: 'inlineAtom'
  }
}

const DOLLAR = 36
const LESS_THAN = 60
const OPENING_BRACKET = 91

/** A line separator ends no line of Markdown, but would end one for `.` and `$`. */
const aboveUnderline = /[^\n]*\n[ \t>]*(?:[|:][ :]*)?[-=][-=|: \t]*(?![^\n])/y
/** Words after a name and a colon are no address, but the name of a file is. */
const linkDefinition =
  /\[[^\]\n@^(][^\]\n]*\]: *(?:<?(?:[a-z]+:|[./#])\S*|\S+(?<=\.[a-z]\w{0,9}(?:#[\w-]{0,99})?)|<[^<>\n]+>)(?: +["'(].*| *)$/imy
/** A word may be an address as well, where "[text][name]" or "[name][]" asks for one. */
const wordDefinition = /\[([^\][\n]+)\]: *\S+ *$/my
const askedName = /(?<=\]\[)[^\][\n@^(][^\][\n]*(?=\])|(?<=\[)[^\][\n@^(][^\][\n]*(?=\]\[\])/g
/** Text of others is often wrapped, also inside a link or between two marks. */
const wrappedLink = /.*?(?<!\\)\[[^\][\n]*\n(?![ \t>]*\n)[^\][]*\][([]/my
const wrappedMark =
  /.*?(?<![^\s([{"'“‘„«—–>|])[*_~]*([*_`]|~~)(?![\s*_~`])(?:(?!\1).)*(?:\n(?![ \t>]*\n)(?:(?!\1).)*)+(?<!\s)\1/my
/** A long address may stand below its name. */
const wrappedDefinition = /\[[^\]\n@^(][^\]\n]*\]:\n +<?[a-z]+:\/\/\S+(?: +["'(].*| *)$/imy
/** The pictures and links of a README often have an attribute on each line. */
const wrappedTag = /.*?(?<!\\)<(?:a|img)(?:[ \t][^<>\n]*)?(?:\n(?![ \t>]*\n)[^<>\n]*)+>/imy
const itemMarker = /^( *)(?:[-*+]|\d{1,9}[.)]) +$/
const blockStart = /(?:#+|[-*+]|\d{1,9}[.)]) |[>|]|```|~~~|--|==|___|\*{3}/.source
/** Up to a number that nobody wraps an item to: paragraphs of many lines take far longer to read. */
const indentedLines = new RegExp(
  `.*(?:\\n +(?!\\s|${blockStart}).+){1,200}(?=\\n[ \\t]*(?:\\n|${blockStart})|\\n*(?![^]))`,
  'my',
)
const breakLine = /<br *\/?>[ \t]*$/imy
/** A formula that others have named, as in "$$ {#eq:one}", must not go on to the next one's fence. */
const closedTexFence = /\$\$[ \t]*\n(?:(?![ \t>]*\$\$)[^\n]*\n)*[ \t>]*\$\$[ \t]*$/my

/** CommonMark with tables and strikethrough, and the constructs of the house style. */
export function parseMarkdown(source: string): Root {
  const atom = inlineAtom(source)
  const houseStyle: Extension = {
    flow: {
      [DOLLAR]: texBlock(source),
      [LESS_THAN]: lineOfBreak(source),
      null: paragraphPerLine(source),
    },
    text: { [DOLLAR]: atom, [OPENING_BRACKET]: atom },
  }
  return fromMarkdown(source, {
    extensions: [
      gfmTable(),
      gfmStrikethrough({ singleTilde: false }),
      houseStyle,
      limitMarks(),
      keepTildeLines(),
      keepAddressMarks(source),
    ],
    mdastExtensions: [
      gfmTableFromMarkdown(),
      gfmStrikethroughFromMarkdown(),
      mathFromMarkdown(),
      inlineAtomNodes(source),
    ],
  })
}

/**
 * Ends a paragraph with its line, so that any block may follow at once and no line is drawn
 * into the list or quotation above it. Tables, underlined headings, link definitions and marks
 * that span lines are left to the standard rules.
 */
function paragraphPerLine(source: string): Construct {
  let wrappedUntil = 0
  const asked = new Set(Array.from(source.matchAll(askedName), ([name]) => name.toLowerCase()))
  const isAsked = (offset: number) =>
    asked.has(matchAt(wordDefinition, source, offset)?.[1]!.toLowerCase() ?? '')
  const goesOn = (offset: number) => {
    const wrapped = [wrappedLink, wrappedMark, wrappedDefinition, wrappedTag]
    const matches = wrapped.map((it) => matchAt(it, source, offset))
    for (const match of [...matches, wrappedItem(source, offset)])
      wrappedUntil = Math.max(wrappedUntil, offset + (match?.[0].length ?? 0))
    return offset < wrappedUntil
  }
  return {
    name: 'paragraphPerLine',
    tokenize(effects, ok, nok) {
      const { offset } = this.now()
      const isStandard = [aboveUnderline, linkDefinition].some((it) => matchAt(it, source, offset))
      if (isStandard || isAsked(offset) || followsTableRow(this) || goesOn(offset)) return nok
      return lineParagraph(effects, ok)
    },
  }
}

/** Others indent an item's further lines by less than its marker takes, such as "10. ". */
function wrappedItem(source: string, offset: number): RegExpExecArray | null {
  const marker = itemMarker.exec(source.slice(source.lastIndexOf('\n', offset - 1) + 1, offset))
  const lines = marker && matchAt(indentedLines, source, offset)
  const indents = lines?.[0].match(/(?<=\n) +/g) ?? []
  const [all = '', before = ''] = marker ?? []
  const isWrapped =
    indents.some((it) => it.length < all.length) && indents.every((it) => it.length > before.length)
  return isWrapped ? lines : null
}

/** As a block of HTML it would take in the lines below it, and show their marks. */
function lineOfBreak(source: string): Construct {
  return {
    name: 'lineOfBreak',
    tokenize(effects, ok, nok) {
      return matchAt(breakLine, source, this.now().offset) ? lineParagraph(effects, ok) : nok
    },
  }
}

function followsTableRow({ events }: TokenizeContext): boolean {
  const last = events.findLast(([, { type }]) => type !== 'lineEnding' && type !== 'linePrefix')
  return last?.[1].type === 'tableHead' || last?.[1].type === 'tableRow'
}

/** The standard block would take "$$ spent" or an unclosed fence and swallow all that follows. */
function texBlock(source: string): Construct {
  const standard = math().flow?.[DOLLAR] as Construct
  return {
    ...standard,
    tokenize(effects, ok, nok) {
      if (!matchAt(closedTexFence, source, this.now().offset)) return nok
      return standard.tokenize.call(this, effects, ok, nok)
    },
  }
}

function inlineAtom(source: string): Construct {
  return {
    name: 'inlineAtom',
    tokenize(effects, ok, nok) {
      const atom = atomAt(source, this.now().offset)
      if (!atom) return nok
      const inside: State = (code) => {
        if (this.now().offset >= atom.end) {
          effects.exit('inlineAtom')
          return ok(code)
        }
        if (code === null) return nok(code)
        effects.consume(code)
        return inside
      }
      return (code) => {
        effects.enter('inlineAtom')
        return inside(code)
      }
    },
  }
}

function inlineAtomNodes(source: string): TreeExtension {
  return {
    exit: {
      inlineAtom(token) {
        const node = atomAt(source, token.start.offset)?.node
        if (!node) return
        if (this.data.inTable) node.value = node.value.replaceAll('\\|', '|')
        this.enter(node, token)
        this.exit(token)
      },
    },
  }
}
