/*
 * Carries title pages across a text boundary as JSON, each value either as plain node fields or as
 * an HTML string. Encoding flattens the nodes; decoding checks the parsed JSON against a schema
 * and builds real node objects again, since plain ones would lack `accept`. HTML is read by a
 * recursive walk that gathers emphasis on the way down and turns block ends into line breaks.
 * Placement is lost in both formats, notes only in HTML.
 */
import { z } from '@shared/zodWithoutEval'
import type { Element, Parents } from 'hast'
import { toHtml } from 'hast-util-to-html'
import { h } from 'hastscript'
import { parseHtml } from '../html/tree'
import {
  NoteNode,
  TextNode,
  TitlePageLineBreakNode,
  TitlePageValueNode,
  type Emphasis,
  type TitlePage,
  type TitlePageRun,
} from './syntaxTree'

function mapValues<From, To>(record: Record<string, From>, change: (value: From) => To) {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value)]))
}

const flag = z.boolean().optional()

const runSchema = z.union([
  z
    .object({
      type: z.literal('text'),
      value: z.string(),
      isBold: flag,
      isItalic: flag,
      isUnderline: flag,
    })
    .transform((run) => new TextNode(run.value, run)),
  z.object({ type: z.literal('note'), value: z.string() }).transform((n) => new NoteNode(n.value)),
  z.object({ type: z.literal('titlePageLineBreak') }).transform(() => new TitlePageLineBreakNode()),
])

/**
 * Keyed by format name, so decodeTitlePage can pick the schema directly once it has checked the
 * name.
 */
const valueSchemas = {
  ast: z
    .object({ children: z.array(runSchema) })
    .transform(({ children }) => new TitlePageValueNode(children)),
  html: z.string().transform(convertHtmlToTitlePageValue),
}

/** The JSON text of a title page, its values as nodes ("ast") or as "html"; else empty. */
export function encodeTitlePage(titlePage: TitlePage, format: string): string {
  if (format === 'html') return JSON.stringify(mapValues(titlePage, convertTitlePageAsttoHtml))
  if (format !== 'ast') return ''
  // Only `type` and `children` are picked from a value, which is what leaves `placement` out.
  return JSON.stringify(
    mapValues(titlePage, ({ type, children }) => ({
      type,
      children: children.map(({ type, ...fields }) => ({ type, ...fields })),
    })),
  )
}

/** The reverse of `encodeTitlePage`; null when the text is no title page in that format. */
export function decodeTitlePage(json: string, format: string): TitlePage | null {
  if (format !== 'ast' && format !== 'html') return null
  try {
    // Bad JSON and a value of the wrong shape both throw, so a single unfit value makes the whole
    // result null.
    return z.record(z.string(), valueSchemas[format]).parse(JSON.parse(json))
  } catch {
    return null
  }
}

function convertTitlePageAsttoHtml(value: TitlePageValueNode): string {
  // Emphasis nests in a fixed order, bold innermost: a bold, underlined A becomes a `strong`
  // inside a `u`. Notes become null, which hastscript skips.
  const nodes = value.children.map((run) => {
    if (run.type === 'titlePageLineBreak') return h('br')
    if (run.type === 'note') return null
    let content: Element | string = run.value
    if (run.isBold) content = h('strong', [content])
    if (run.isItalic) content = h('em', [content])
    return run.isUnderline ? h('u', [content]) : content
  })
  // A null selector makes a root without a tag, so the runs are written with no wrapper around
  // them.
  return toHtml(h(null, nodes))
}

function convertHtmlToTitlePageValue(html: string): TitlePageValueNode {
  const runs = convertToTitlePageValue(parseHtml(html), {})
  // A closing block leaves a break behind it. Two paragraphs One and Two give One, break, Two,
  // break, and the last break would add an empty line.
  if (runs.at(-1)?.type === 'titlePageLineBreak') runs.pop()
  return new TitlePageValueNode(runs)
}

function emphasisOf({ tagName, properties }: Element): Partial<Emphasis> {
  if (tagName === 'strong' || tagName === 'bold') return { isBold: true }
  if (tagName === 'em' || tagName === 'italic') return { isItalic: true }
  // The style is compared as a whole string, so this exact spelling is what counts as underlined.
  const isUnderlinedSpan = tagName === 'span' && properties.style === 'text-decoration: underline'
  return tagName === 'u' || isUnderlinedSpan ? { isUnderline: true } : {}
}

function convertToTitlePageValue(parent: Parents, style: Partial<Emphasis>): TitlePageRun[] {
  return parent.children.flatMap((child) => {
    if (child.type === 'text') return [new TextNode(child.value, style)]
    if (child.type !== 'element') return []
    // The child's emphasis is laid over what it inherits, so an `em` inside a `strong` yields runs
    // that are both.
    const runs = convertToTitlePageValue(child, { ...style, ...emphasisOf(child) })
    // A `br` has no children and gives just the break; for `p` and `div` it follows their runs.
    const endsLine = ['br', 'p', 'div'].includes(child.tagName)
    return endsLine ? [...runs, new TitlePageLineBreakNode()] : runs
  })
}
