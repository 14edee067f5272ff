import { Extension } from '@tiptap/core'
import { Fragment, type NodeType, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/**
 * Blocks that the place of the caret cannot hold would tear it in two: a list in a quotation, two
 * paragraphs in a table cell. Their lines fit. Cells are pasted as cells.
 */
function fitted(slice: Slice, { selection: { $from }, schema }: EditorState): Slice {
  const { parent, depth } = $from
  const first = slice.content.firstChild
  if (!parent.isTextblock || depth < 2 || !first?.isBlock || first.type.spec.tableRole) return slice

  const next = $from.indexAfter(-1)
  const holds = (type: NodeType) => $from.node(-1).canReplaceWith(next, next, type)
  if (slice.content.content.every(({ type }) => holds(type))) return slice

  const lines: Fragment[] = []
  slice.content.descendants((node) => {
    if (node.isTextblock) lines.push(node.content)
  })
  if (lines.length === 0) return slice
  if (holds(parent.type)) {
    const blocks = lines.map((line) => parent.type.create(null, line))
    return new Slice(Fragment.from(blocks), 1, 1)
  }
  const { hardBreak } = schema.nodes
  if (!hardBreak) return slice
  const inline = lines.flatMap((line) => [hardBreak.create(), ...line.content]).slice(1)
  return new Slice(Fragment.from(inline), 0, 0)
}

export const fittedPastes = Extension.create({
  name: 'fittedPastes',

  addProseMirrorPlugins() {
    // A drop goes to the pointer, not to the selection.
    const transformPasted = (slice: Slice, { state, dragging }: EditorView) =>
      dragging ? slice : fitted(slice, state)
    return [new Plugin({ props: { transformPasted } })]
  },
})
