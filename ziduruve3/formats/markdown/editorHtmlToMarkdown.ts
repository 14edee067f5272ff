import type { Conversion } from '../conversion'
import { cleanTree } from './writer/cleanTree'
import { serializeMarkdown } from './writer/serializeMarkdown'
import { toMarkdownTree } from './writer/toMarkdownTree'

/**
 * What the word editor writes, to Markdown. `frontMatter` is YAML without its "---" lines, and a
 * line break alone stands for an empty block.
 */
export async function convert(editorHtml: string, frontMatter = ''): Promise<Conversion> {
  const body = serializeMarkdown(cleanTree(toMarkdownTree(editorHtml))).trim()
  const lines = frontMatter.replace(/\n?$/, '\n').replace(/^\n$/, '')
  return { value: frontMatter ? `---\n${lines}---\n\n${body}` : body, metadata: {} }
}
