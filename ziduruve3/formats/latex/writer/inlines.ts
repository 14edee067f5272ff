import type { Element, ElementContent, Text } from 'hast'
import { attribute, isTag, textOf } from '../../html/tree'
import { bracketed, escapeSigns, isWholeArgument, trimSource } from '../sourceText'
import { commandOf, FONT_FAMILIES, typeOf } from '../vocabulary'
import { childElements } from './environment'
import { codeText, escapeText, keepIndentation, shieldStart } from './escapeText'
import { formatInlineTex } from './mathAndCode'
import type { Preamble } from './preamble'
import { splitMarks } from './splitArguments'

declare module 'hast' {
  interface TextData {
    isTypewriter?: boolean
  }
}

const DEFAULT_HIGHLIGHT = 'ffe066'
const VERB_DELIMITERS = [...'|!+=/:;@"\'`^-.,?<>()0123456789']

const WRAPPING_COMMANDS = new Map(
  Object.entries({
    strong: 'textbf',
    em: 'textit',
    u: 'underline',
    sup: 'textsuperscript',
    sub: 'textsubscript',
  }),
)

const CONTROL_WORD = /^\\(?!@$)[a-z@]+$/i
const FINAL_CONTROL_WORD = /\\[a-z@]+$/i

/** The slides that show an item of a presentation, which are printed anywhere but behind `\item`. */
const OVERLAY = /^<[^<>{}\\]+>\*?$/

const ITEM = /^\\item(?![a-zA-Z@])/

export function overlayIn(node?: Element): string {
  const command = commandOf(node)
  if (OVERLAY.test(command)) return command
  return childElements(node).map(overlayIn).find(Boolean) ?? ''
}

export function formatInlines(content: ElementContent[], preamble: Preamble): string {
  const nodes = splitMarks(content, preamble)
  return nodes
    .map((node, index) => {
      if (node.type === 'text') return formatText(node, nodes[index - 1])
      if (node.type !== 'element') return ''
      const next = nodes[index + 1]
      // A control word swallows the blank after it.
      const isApart = next?.type === 'text' && next.value.startsWith(' ')
      const command = commandOf(node)
      if (CONTROL_WORD.test(command)) return command + (isApart ? '{}' : ' ')
      if (OVERLAY.test(command)) return ITEM.test(commandOf(nodes[index - 1])) ? command : ''
      const source = formatElement(node, preamble)
      // TeX leaves out what stands on the last line of code.
      if (next && preamble.tokenizer.endsInListing(source)) return `${source}\n`
      // As of `\let\one\two`, or of an equation that the document's own `\ee` ends.
      const runsOn =
        FINAL_CONTROL_WORD.test(source) && next?.type === 'text' && /^[a-z]/i.test(next.value)
      return runsOn ? `${source} ` : source
    })
    .join('')
}

function formatText({ value, data }: Text, before?: ElementContent): string {
  const source = escapeText(value, data?.isTypewriter)
  if (isTag(before, 'br')) return shieldStart(keepIndentation(source))
  return typeOf(before) === 'command' ? shieldStart(source) : source
}

/** Marks the breaks that end an empty line. Tells whether the last line is empty. */
function markEmptyLines(nodes: ElementContent[], isEmpty: boolean): boolean {
  for (const node of nodes) {
    if (isTag(node, 'br')) {
      node.properties.emptyLine = isEmpty
      isEmpty = true
    } else if (node.type === 'element' && node.children.length > 0) {
      isEmpty = markEmptyLines(node.children, isEmpty)
    } else if (node.type === 'text' ? node.value.trim() : !OVERLAY.test(commandOf(node))) {
      isEmpty = false
    }
  }
  return isEmpty
}

/** The text of a paragraph or a cell. */
export function formatLine(paragraph: Element, preamble: Preamble): string {
  paragraph.properties.emptyLine = markEmptyLines(paragraph.children, true)
  return shieldStart(trimSource(keepIndentation(formatInlines(paragraph.children, preamble))))
}

/** An optional argument whose attribute holds it without its brackets. */
export function formatOption(node: Element, name = 'attribute'): string {
  const text = attribute(node, name)
  return text && bracketed(text)
}

function formatElement(node: Element, preamble: Preamble): string {
  const wrapping = WRAPPING_COMMANDS.get(node.tagName)
  if (wrapping) return `\\${wrapping}{${formatInlines(node.children, preamble)}}`
  switch (node.tagName) {
    case 'br':
      return formatHardBreak(node)
    case 'a':
      return formatLink(node, preamble)
    case 'code':
      return formatCode(node, preamble)
    case 'img':
      return formatImg(node, preamble)
    case 'mark':
      return formatMark(node, preamble)
    case 'span':
      return formatSpan(node, preamble)
    default:
      return ''
  }
}

function formatHardBreak(node: Element): string {
  const name = attribute(node, 'name') || '\\'
  const blank = name === 'newline' || name === 'linebreak' ? ' ' : ''
  // Below an aligned line, each break ends a paragraph, and TeX refuses one where no line has begun.
  const start = node.properties.emptyLine ? '\\leavevmode' : ''
  return `${start}\\${name}${formatOption(node)}${blank}\n`
}

const LOOSE = /[\\{}]/g

const WINDOWS_PATH = /^(file:\/*)?[a-z]:\\/i

/**
 * An address whose braces do not match would end early, or swallow what follows. The folders of a
 * Windows path, as office documents link to files, would be commands.
 */
function wholeAddress(given: string): string {
  const address = WINDOWS_PATH.test(given) ? given.replaceAll('\\', '/') : given
  return isWholeArgument(address) ? address : address.replace(LOOSE, encodeURIComponent)
}

function formatLink(node: Element, preamble: Preamble): string {
  preamble.checkAndAddPackage('hyperref')
  const address = wholeAddress(attribute(node, 'href').trim())
  const source = node.properties.inArgument ? escapeSigns(address, /\\[^]|[%#]/g) : address
  const isPlain = node.children.every(({ type }) => type === 'text')
  if (isPlain && textOf(node) === address) return `\\url{${source}}`
  const text = formatInlines(node.children, preamble)
  return `\\href${attribute(node, 'attribute')}{${source}}{${text}}`
}

function formatVerb(node: Element, text: string): string {
  const delimiters = [attribute(node, 'escape'), ...VERB_DELIMITERS]
  const delimiter = delimiters.find((it) => it.length === 1 && !text.includes(it))
  if (!delimiter) {
    const middle = text.length >> 1
    return formatVerb(node, text.slice(0, middle)) + formatVerb(node, text.slice(middle))
  }
  const star = attribute(node, 'starred') === 'true' ? '*' : ''
  return `\\verb${star}${delimiter}${text}${delimiter}`
}

/** The mark can lie over formulas and other atoms, too. */
function formatCode(node: Element, preamble: Preamble): string {
  return node.children
    .map((child) =>
      child.type === 'text'
        ? formatVerb(node, codeText(child.value))
        : formatInlines([child], preamble),
    )
    .join('')
}

function formatImg(node: Element, preamble: Preamble): string {
  preamble.checkAndAddPackage('graphicx')
  const src = attribute(node, 'src')
  return src && `\\includegraphics${attribute(node, 'attribute')}{${src}}`
}

/** The colour of the first declaration, in a model of xcolor's. */
function getColor(node: Element): { model: 'RGB' | 'HTML'; code: string } | undefined {
  const [, value = ''] = /color:\s*([^;]*)/.exec(attribute(node, 'style')) ?? []
  const [, channels] = /^rgba?\((\s*\d+\s*,\s*\d+\s*,\s*\d+)/.exec(value) ?? []
  if (channels) return { model: 'RGB', code: channels }
  const [, hex] = /^#([\da-f]{6}|[\da-f]{3})/i.exec(value) ?? []
  if (hex) return { model: 'HTML', code: hex.length === 3 ? hex.replace(/./g, '$&$&') : hex }
}

function formatMark(node: Element, preamble: Preamble): string {
  preamble.checkAndAddHighlightCommand()
  const { model, code } = getColor(node) ?? { model: 'HTML', code: DEFAULT_HIGHLIGHT }
  return `\\qkcolorbox${model.toLowerCase()}{${code}}{${formatInlines(node.children, preamble)}}`
}

function formatSpan(node: Element, preamble: Preamble): string {
  const style = attribute(node, 'style')
  const content = () => formatInlines(node.children, preamble)
  if (style.includes('font-family')) {
    const [command] = [...FONT_FAMILIES].find(([, family]) => style.includes(family)) ?? []
    return command ? `\\${command}{${content()}}` : content()
  }
  const color = getColor(node)
  if (color) {
    preamble.checkAndAddColors()
    const source = content()
    // TeX skips the blanks that coloured text begins with.
    const [blanks] = /^(?: |\\space\b)*/.exec(source)!
    const text = source.slice(blanks.length)
    return text ? `${blanks}\\textcolor[${color.model}]{${color.code}}{${text}}` : blanks
  }
  if (typeOf(node) === 'texttt') return `\\texttt{${content()}}`
  return formatAtom(node, preamble) ?? content()
}

function formatAtom(node: Element, preamble: Preamble): string | undefined {
  const value = (name: string, fallback = '') => attribute(node, name) || fallback
  switch (typeOf(node)) {
    case 'command':
      return value('command')
    case 'inline-tex':
      return formatInlineTex(value('tex'), preamble)
    case 'environment':
      return value('environment')
    case 'group':
      return value('group')
    case 'label':
      if (value('name') === 'autoref') preamble.checkAndAddPackage('hyperref')
      return value('raw') && `\\${value('name', 'label')}{${value('raw')}}`
    case 'symbol':
      return `\\${value('symbol')}{}`
    case 'def': {
      // Without braces, it would take all up to the next one, or to the end of the document.
      const raw = value('raw')
      return `\\def${value('token')}${raw.includes('{') ? raw : `{${raw}}`}`
    }
    case 'vskip':
      return formatVskip(value('name', 'vskip'), `${value('sizing')} ${value('unit')}`.trim())
    case 'citation': {
      const [prefix, suffix] = [formatOption(node, 'prefix'), formatOption(node, 'suffix')]
      // A single optional argument is the suffix.
      const options = prefix ? prefix + (suffix || '[]') : suffix
      return `\\${value('name', 'cite')}${options}{${value('id')}}`
    }
  }
}

function formatVskip(name: string, amount: string): string {
  if (!amount) return ''
  return name === 'vspace' ? `\\vspace{${amount}}` : `\\${name} ${amount}`
}
