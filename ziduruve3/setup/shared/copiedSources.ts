import { DOMSerializer, type Fragment, type Node, type Schema } from '@tiptap/pm/model'
import { leafText } from '../base/fittedPastes'

/** Code keeps its lines. */
function sourceIn(node: Node): string | string[] {
  const source = leafText(node)
  return source && node.attrs.content ? ['pre', source] : source
}

/**
 * Formulas, citations and the like keep all they are in attributes, which other programs do not show. So a copy
 * holds their source as well. Where it is pasted here, that is not read.
 */
function nodesWithSources(schema: Schema) {
  const nodes = DOMSerializer.nodesFromSchema(schema)
  for (const [name, toDOM] of Object.entries(nodes)) {
    if (!schema.nodes[name]!.isLeaf) continue
    nodes[name] = (node) => {
      const shown = toDOM(node)
      const isEmpty = Array.isArray(shown) && /^(span|div)$/.test(shown[0]) && shown.length === 2
      const source = isEmpty && sourceIn(node)
      return source ? [...(shown as [string, object]), source] : shown
    }
  }
  return nodes
}

/** Writes what is copied. `finish` gets each whole copy. */
export class ClipboardSerializer extends DOMSerializer {
  constructor(
    schema: Schema,
    private readonly finish: (copy: HTMLElement | DocumentFragment) => void,
  ) {
    super(nodesWithSources(schema), DOMSerializer.marksFromSchema(schema))
  }

  override serializeFragment(
    fragment: Fragment,
    options?: { document?: Document },
    target?: HTMLElement | DocumentFragment,
  ): HTMLElement | DocumentFragment {
    const copy = super.serializeFragment(fragment, options, target)
    if (!target) this.finish(copy)
    return copy
  }
}
