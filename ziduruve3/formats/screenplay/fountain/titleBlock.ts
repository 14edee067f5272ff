import { splitLines, trimRuns, withPlainEdges } from '../runs'
import {
  TextNode,
  TitlePageLineBreakNode,
  TitlePageValueNode,
  type InlineNode,
  type TitlePage,
} from '../syntaxTree'
import { asOneLine, formatText, processFormattableText } from './inline'
import { NotePlaceholders } from './placeholders'

/** Two empty lines end the title page. */
export const TITLE_PAGE_END = '\n\n\n'

const INDENT = '\n   '
const CONTINUATION = /^(?: {3}|\t)/

function readValue(lines: string[]): TitlePageValueNode {
  const noNotes = new NotePlaceholders()
  const runs = lines.flatMap((line) => [
    new TitlePageLineBreakNode(),
    ...processFormattableText(line, noNotes),
  ])
  return new TitlePageValueNode(runs.length > 0 ? runs.slice(1) : [new TextNode('')])
}

function readEntries(block: string): TitlePage | null {
  const entries = new Map<string, string[]>()
  let continued: string[] | undefined
  for (const line of block.split('\n')) {
    const text = line.trim()
    if (continued && CONTINUATION.test(line)) {
      continued.push(text)
      continue
    }
    const colon = text.indexOf(':', 1)
    if (colon < 0) return null
    const value = text.slice(colon + 1).trim()
    continued = value === '' ? [] : undefined
    entries.set(text.slice(0, colon), continued ?? [value])
  }
  // An opening "FADE IN:" has the shape of a key, but it is the script.
  if ([...entries.values()].flat().every((line) => line === '')) return null
  return Object.fromEntries([...entries].map(([key, lines]) => [key, readValue(lines)]))
}

export function splitTitlePage(text: string): { metadata: TitlePage | null; body: string } {
  const end = text.indexOf(TITLE_PAGE_END)
  const metadata = end < 0 ? null : readEntries(text.slice(0, end))
  return { metadata, body: metadata ? text.slice(end + TITLE_PAGE_END.length) : text }
}

/** A Fountain title page has no notes, so one that came from FDX is kept as text. */
function formatValueLine(runs: InlineNode[]): string {
  const texts = runs.map((run) => (run.type === 'note' ? new TextNode(`[[${run.value}]]`) : run))
  const line = withPlainEdges(trimRuns(asOneLine(texts)))
  return formatText(line, new NotePlaceholders(), ['isUnderline', 'isItalic', 'isBold'])
}

/** The title page with the empty lines that end it; nothing when no entry has any text. */
export function formatTitlePage(titlePage: TitlePage): string {
  const entries = Object.entries(titlePage).map(([key, value]) => ({
    key: key.replace(/[:\r\n]/g, ' ').trimStart() || 'Metadata',
    lines: splitLines(value.children).map(formatValueLine),
  }))
  if (entries.every(({ lines }) => lines.join('') === '')) return ''
  const written = entries.map(
    ({ key, lines }) => `${key}: ${lines.length > 1 ? INDENT : ''}${lines.join(INDENT)}`,
  )
  return written.join('\n') + TITLE_PAGE_END
}
