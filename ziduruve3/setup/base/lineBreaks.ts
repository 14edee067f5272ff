import { Extension } from '@tiptap/core'
import { type EditorState, Plugin } from '@tiptap/pm/state'

/**
 * Only code has line feeds. Where its lines come into other text, or become it, each line feed
 * turns into a break: a line feed would look like one, and be a blank once the text is saved. Office
 * documents break lines with a vertical tab, and Apple's programs with a line separator.
 */
export const lineBreaks = Extension.create({
  name: 'lineBreaks',

  // The core takes a break at the end of a line for one that browsers add. In a piece that was copied here it
  // is none, and the next line would join the pasted one.
  transformPastedHTML: (html) =>
    html.includes('data-pm-slice') ? html.replaceAll(/<br\b[^>]*>(?=<\/)/g, '$&<!---->') : html,

  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, { doc, schema, tr }) {
        if (!transactions.some(({ docChanged }) => docChanged)) return null
        for (const position of lineFeeds(before, doc).toReversed()) {
          if (schema.nodes.hardBreak) {
            tr.replaceWith(position, position + 1, schema.node('hardBreak'))
          } else {
            tr.delete(position, position + 1).split(position)
          }
        }
        return tr.docChanged ? tr : null
      },
    }),
  ],
})

/** The line feeds in changed text that is no code. */
function lineFeeds(before: EditorState, doc: EditorState['doc']): number[] {
  const start = before.doc.content.findDiffStart(doc.content)
  const end = before.doc.content.findDiffEnd(doc.content)
  if (start === null || !end) return []
  const found: number[] = []
  doc.nodesBetween(start, Math.max(start, end.b), ({ text }, position, parent) => {
    if (!text || parent?.type.spec.code) return
    for (const { index } of text.matchAll(/[\n\v\u2028\u2029]/g)) found.push(position + index)
  })
  return found
}
