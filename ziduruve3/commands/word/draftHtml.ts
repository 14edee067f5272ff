import type { Editor } from '@tiptap/core'
import { DOMSerializer, type Node } from '@tiptap/pm/model'

/** A block that was not edited is still the same object, so its markup is written only once. */
const markupOf = new WeakMap<Node, string>()

/** What `getHTML` gives, at the cost of the blocks that changed since the last call. */
export function draftHtml({ state, schema }: Editor): string {
  const serializer = DOMSerializer.fromSchema(schema)
  // Nothing in an inert document loads.
  const inert = document.implementation.createHTMLDocument()
  const container = inert.createElement('div')
  return state.doc.children
    .map((block) => {
      const known = markupOf.get(block)
      if (known !== undefined) return known
      container.replaceChildren(serializer.serializeNode(block, { document: inert }))
      const markup = container.innerHTML
      // A glyph's picture may still be on its way.
      if (!markup.includes('<picture')) markupOf.set(block, markup)
      return markup
    })
    .join('')
}
