import { Node } from '@tiptap/core'
import { Document } from '@tiptap/extension-document'
import { escapeHtml } from '@shared/html/escapeHtml'
import type { Node as DocumentNode } from '@tiptap/pm/model'

export interface SourceText {
  text: string
  /** "html", "md" or "fountain". */
  format: string
}

/** At each key, the browser lays out the whole block in which it was pressed. */
const LINES_PER_PART = 500

/**
 * Some hundred lines of a text that takes too long to draw. It is edited, and saved, as its source, and
 * nothing else stands beside it. Joining two parts deletes the line end between them.
 */
const wholeSource = Node.create({
  name: 'wholeSource',
  content: 'text*',
  marks: '',
  code: true,
  defining: true,

  addAttributes: () => ({
    format: {
      default: '',
      parseHTML: (pre) => pre.dataset.source,
      renderHTML: ({ format }) => ({ 'data-source': format }),
    },
  }),
  parseHTML: () => [{ tag: 'pre[data-source]', preserveWhitespace: 'full', priority: 100 }],
  renderHTML: ({ HTMLAttributes }) => ['pre', HTMLAttributes, ['code', 0]],
})

export const documentExtensions = [
  Document.extend({ content: '(block+ | wholeSource+)' }),
  wholeSource,
]

export function sourceHtml({ text, format }: SourceText): string {
  const lines = text.split(/\r\n?|\n/)
  let html = ''
  for (let start = 0; start < lines.length; start += LINES_PER_PART) {
    const part = lines.slice(start, start + LINES_PER_PART).join('\n')
    html += `<pre data-source="${format}"><code>${escapeHtml(part)}</code></pre>`
  }
  return html
}

export function sourceIn({ firstChild, children }: DocumentNode): SourceText | undefined {
  if (firstChild?.type.name !== wholeSource.name) return undefined
  const parts = children.map(({ textContent }) => textContent)
  return { text: parts.join('\n'), format: firstChild.attrs.format }
}
