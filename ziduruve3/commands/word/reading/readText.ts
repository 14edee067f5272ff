/*
 * Turns a stored HTML or Markdown text into editor HTML, choosing the converter by format. Only
 * Markdown brings front matter along, as a record and as the YAML it came from.
 */
import { convert as presentHtml, type Schema } from '../../../formats/html/htmlToEditorHtml'
import type { FrontMatter } from '../../../setup/word/markdown/yamlStorage'

export interface TextRequest {
  text: string
  format: string
  schema: Schema
}

export interface ReadText {
  html: string
  frontMatter?: FrontMatter
  frontMatterSource?: string
}

/** A stored text in the form that the editor takes. */
export async function readText({ text, format, schema }: TextRequest): Promise<ReadText> {
  if (format === 'html') return { html: (await presentHtml(text, 'edit', schema)).value }
  if (format === 'md') {
    // Loaded on demand, so HTML texts do without the Markdown converter.
    const { convert } = await import('../../../formats/markdown/markdownToEditorHtml')
    const { value, metadata } = await convert(text, 'edit', schema)
    const { yaml, yamlSource } = metadata
    return { html: value, frontMatter: yaml, frontMatterSource: yamlSource }
  }
  // An unknown format gives an empty text, not an error.
  return { html: '' }
}
