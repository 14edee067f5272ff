import { limitNesting } from '@shared/text/limitNesting'
import type { Conversion, ConversionMode, TocEntry } from '../conversion'
import { convert as presentStoredHtml, type Schema } from '../html/htmlToEditorHtml'
import { serializeHtml } from '../html/tree'
import { hasKey, splitFrontMatter } from './reader/frontMatter'
import { parseMarkdown } from './reader/parseMarkdown'
import { readBlocks } from './reader/readBlocks'
import { textParagraphs, toStoredHtml } from './reader/toStoredHtml'

interface MarkdownMetadata {
  tocs: TocEntry[]
  yaml?: Record<string, unknown>
  /** Absent when the text has no front matter. */
  yamlSource?: string
}

/**
 * Markdown to the editor, view or print form. What `schema` has no node for stays in the
 * document as its Markdown source.
 */
export async function convert(
  markdown: string,
  mode: ConversionMode,
  schema: Schema = 'md',
): Promise<Conversion<MarkdownMetadata>> {
  const text = limitNesting(markdown.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n'))
  const { source, yaml, yamlSource, body } = await splitFrontMatter(text)
  // Only the Markdown editor has another place for it. Elsewhere it is mostly a diary's own words:
  // "Morning: coffee with Anna" between two dividers.
  const hasPlace = schema === 'md' && mode === 'edit'
  const lines = !hasPlace && hasKey(yamlSource) ? textParagraphs(source) : []
  const rest = hasPlace || lines.length > 0 ? body : text
  const children = readBlocks(parseMarkdown(rest).children, rest)
  const stored =
    serializeHtml({ type: 'root', children: lines }) +
    toStoredHtml({ type: 'root', children }, rest)
  const { value, metadata } = await presentStoredHtml(stored, mode, schema)
  return { value, metadata: { ...metadata, yaml, yamlSource } }
}
