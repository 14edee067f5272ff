import type { Editor, NodeViewRenderer } from '@tiptap/core'
import { DOMSerializer, type Node } from '@tiptap/pm/model'
import type { NodeView } from '@tiptap/pm/view'
import { VueNodeViewRenderer } from '@tiptap/vue-3'

const MOST_COMPONENTS = 1000
const counts = new WeakMap<Editor, number>()

function plainView(node: Node): NodeView {
  const { toDOM } = node.type.spec
  if (!node.isAtom && toDOM) return DOMSerializer.renderSpec(document, toDOM(node)) as NodeView
  const { tex, name, note, alt, src } = node.attrs
  const dom = document.createElement(node.isInline ? 'span' : 'div')
  dom.textContent = String(tex || name || note || alt || src || '')
  return { dom }
}

/**
 * Draws each node of a type by a component. That takes a thousand times longer than a word, so in a
 * text with more than a thousand of them the others show only their source.
 */
export function componentView(
  component: Parameters<typeof VueNodeViewRenderer>[0],
): NodeViewRenderer {
  const render = VueNodeViewRenderer(component)
  return (props) => {
    const { editor, node } = props
    const count = (change: number) => counts.set(editor, (counts.get(editor) ?? 0) + change)
    if ((counts.get(editor) ?? 0) >= MOST_COMPONENTS) return plainView(node)
    count(1)
    const view = render(props)
    const destroy = view.destroy?.bind(view)
    return Object.assign(view, {
      destroy() {
        count(-1)
        destroy?.()
      },
    })
  }
}
