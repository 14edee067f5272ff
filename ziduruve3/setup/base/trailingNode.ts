import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

/** Keeps a line to type in after a table, a code block or a formula that ends the document. */
export const trailingNode = Extension.create<{ node: string; notAfter: string[] }>({
  name: 'trailingNode',

  addOptions: () => ({ node: 'paragraph', notAfter: ['paragraph', 'wholeSource'] }),

  addProseMirrorPlugins() {
    const { node, notAfter } = this.options
    return [
      new Plugin({
        appendTransaction(transactions, _before, state) {
          const { doc, schema } = state
          if (!transactions.some(({ docChanged }) => docChanged)) return null
          if (notAfter.includes(doc.lastChild?.type.name ?? '')) return null
          return state.tr.insert(doc.content.size, schema.node(node))
        },
      }),
    ]
  },
})
