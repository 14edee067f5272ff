import { type Node as NodeExtension, Node } from '@tiptap/core'
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import { Fragment, type Node as DocumentNode, type Schema, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { tableAlignment } from '../shared/tableAlignment'
import { TableWrapperView } from '../shared/TableWrapperView'

/** Pasted blocks would tear the table in two; as lines they fit. Cells are pasted as cells. */
export function asLines(slice: Slice, schema: Schema): Slice {
  const first = slice.content.firstChild
  if (!first || first.isInline || first.type.spec.tableRole) return slice

  const lines: (readonly DocumentNode[])[] = []
  slice.content.descendants((node) => {
    if (node.isTextblock) lines.push(node.children)
  })
  const inline = lines.flatMap((line) => [schema.node('hardBreak'), ...line]).slice(1)
  return inline.length > 0 ? new Slice(Fragment.from(inline), 0, 0) : slice
}

/** The one line of a cell. It is in no group, so that nothing else can hold it. */
const simpleInlineParagraph = Node.create({
  name: 'simpleInlineParagraph',
  content: 'inline*',
  parseHTML: () => [{ tag: 'p', context: 'tableCell/|tableHeader/', priority: 60 }],
  renderHTML: () => ['p', 0],

  // Without a break, the words of two typed lines would grow together.
  addKeyboardShortcuts() {
    return {
      Enter: ({ editor }) =>
        editor.state.selection.$from.parent.type === this.type && editor.commands.setHardBreak(),
    }
  },

  addProseMirrorPlugins() {
    // A drop goes to the pointer, not to the selection.
    const transformPasted = (slice: Slice, { state, dragging }: EditorView) =>
      !dragging && state.selection.$from.parent.type === this.type
        ? asLines(slice, state.schema)
        : slice
    return [new Plugin({ props: { transformPasted } })]
  },
})

function wordCell<Options>(base: NodeExtension<Options>, tag: 'td' | 'th') {
  return base.extend({
    content: 'simpleInlineParagraph',

    addAttributes() {
      return {
        ...this.parent?.(),
        align: {
          default: '',
          parseHTML: (cell) => cell.getAttribute('align')?.match(/^(right|center)$/)?.[0] ?? '',
          renderHTML: ({ align }) => (align ? { align } : {}),
        },
      }
    },
    parseHTML: () => [{ tag }],
    renderHTML: ({ HTMLAttributes }) => [tag, HTMLAttributes, 0],
  })
}

const table = Table.extend({
  renderHTML: () => ['table', ['tbody', 0]],
  addNodeView:
    () =>
    ({ node }) =>
      new TableWrapperView(node),
})

export const tableExtensions = [
  simpleInlineParagraph,
  table,
  TableRow,
  wordCell(TableHeader, 'th'),
  wordCell(TableCell, 'td'),
  tableAlignment,
]
