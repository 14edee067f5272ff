import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, Selection } from '@tiptap/pm/state'
import { canSplit } from '@tiptap/pm/transform'
import { LINE_KEEPER } from '../../formats/keepBlanks'

const LINE_FEED = /[\n\v\u2028\u2029]/
const LAST_BREAK = new RegExp(`<br\\b(?! ${LINE_KEEPER})[^>]*>(?=</)`, 'g')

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
    html.includes('data-pm-slice') ? html.replaceAll(LAST_BREAK, '$&<!---->') : html,

  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, { doc, schema, selection, tr }) {
        if (!transactions.some(({ docChanged }) => docChanged)) return null
        const { hardBreak } = schema.nodes
        for (const [position, node] of textsWithLineFeeds(before, doc).toReversed()) {
          const lines = node.text!.split(LINE_FEED)
          if (hardBreak) {
            // One by one, each would cost as much as the whole paragraph.
            const broken = lines.flatMap((line) => [
              hardBreak.create(),
              ...(line ? [schema.text(line, node.marks)] : []),
            ])
            tr.replaceWith(position, position + node.nodeSize, broken.slice(1))
          } else {
            let end = position + node.nodeSize
            for (const line of lines.slice(1).toReversed()) {
              end -= line.length + 1
              // A name or a heading is a single line.
              const isSingle = tr.doc.resolve(end).parent.type.spec.defining
              if (!isSingle && canSplit(tr.doc, end)) tr.delete(end, end + 1).split(end)
              else tr.insertText(' ', end, end + 1)
            }
          }
        }
        if (!tr.docChanged) return null
        // A break is as long as a line feed, so the caret stays where it was.
        return hardBreak ? tr.setSelection(Selection.fromJSON(tr.doc, selection.toJSON())) : tr
      },
    }),
  ],
})

/** The changed texts that have line feeds and are no code, each after its position. */
function textsWithLineFeeds(before: EditorState, doc: Node): [number, Node][] {
  const start = before.doc.content.findDiffStart(doc.content)
  const end = before.doc.content.findDiffEnd(doc.content)
  if (start === null || !end) return []
  const found: [number, Node][] = []
  doc.nodesBetween(start, Math.max(start, end.b), (node, position, parent) => {
    if (node.text && !parent?.type.spec.code && LINE_FEED.test(node.text)) {
      found.push([position, node])
    }
  })
  return found
}
