import type { Conversion } from '../conversion'
import { cleanTree } from './writer/cleanTree'
import { serializeMarkdown } from './writer/serializeMarkdown'
import { toMarkdownTree } from './writer/toMarkdownTree'

/** What the word editor writes, to Markdown. `frontMatter` is YAML without its "---" lines. */
export async function convert(editorHtml: string, frontMatter = ''): Promise<Conversion> {
  const body = serializeMarkdown(cleanTree(toMarkdownTree(editorHtml))).trim()
  return { value: frontMatter ? `---\n${frontMatter}\n---\n\n${body}` : body, metadata: {} }
}
