import type { Editor, NodeViewRenderer } from '@tiptap/core'
import { DOMSerializer, type Node } from '@tiptap/pm/model'
import type { NodeView } from '@tiptap/pm/view'
import { VueNodeViewRenderer } from '@tiptap/vue-3'

const MOST_COMPONENTS = 1000
const counts = new WeakMap<Editor, number>()
export const countComponents = (editor: Editor) => counts.get(editor) ?? 0

function plainView(node: Node): NodeView {
  const { toDOM } = node.type.spec
  if (!node.isAtom && toDOM) return DOMSerializer.renderSpec(document, toDOM(node)) as NodeView
  const { tex, name, note, alt, src } = node.attrs
  const dom = document.createElement(node.isInline ? 'span' : 'div')
  dom.textContent = String(tex || name || note || alt || src || '')
  return { dom }
}

type Component = Parameters<typeof VueNodeViewRenderer>[0]

/**
 * The library's view of a component looks up its place in the document with every key, to see whether it is
 * selected. That would hold up the typing in a long text, and a caret selects nothing.
 */
export function drawnBy(component: Component): NodeViewRenderer {
  const render = VueNodeViewRenderer(component)
  return (props) => {
    const view = render(props) as NodeView & { handleSelectionUpdate?(): void }
    const update = view.handleSelectionUpdate
    if (!update) return view
    const { editor } = props
    let wasCaret = true
    view.handleSelectionUpdate = () => {
      const isCaret = editor.state.selection.empty
      if (!isCaret || !wasCaret) update()
      wasCaret = isCaret
    }
    // The editor's own `off` takes too long for thousands of views.
    const { selectionUpdate } = (editor as unknown as { callbacks: Record<string, unknown[]> })
      .callbacks
    selectionUpdate![selectionUpdate!.lastIndexOf(update)] = view.handleSelectionUpdate
    return view
  }
}

/**
 * Draws each node of a type by a component. That takes a thousand times longer than a word, so in a
 * text with more than a thousand of them the others show only their source.
 */
export function componentView(component: Component): NodeViewRenderer {
  const render = drawnBy(component)
  return (props) => {
    const { editor, node } = props
    const count = (change: number) => counts.set(editor, countComponents(editor) + change)
    if (countComponents(editor) >= MOST_COMPONENTS) return plainView(node)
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
