/*
 * Sets the table in a div that scrolls by itself, and has the masks worked out again whenever the
 * div scrolls or it or the table changes size. The size observer also sees a table that grows
 * while the div keeps its width.
 */
import type { Node } from '@tiptap/pm/model'
import type { NodeView, ViewMutationRecord } from '@tiptap/pm/view'
import { prepareTableMasks } from '../../ui/tableMask'

/** Lets a wide table scroll sideways, and fades the edges at which it is cut. */
export class TableWrapperView implements NodeView {
  readonly dom = document.createElement('div')
  readonly contentDOM = document.createElement('tbody')
  private readonly sizes = new ResizeObserver(() => prepareTableMasks([this.dom]))

  constructor(private readonly node: Node) {
    const table = document.createElement('table')
    table.append(this.contentDOM)
    this.dom.className = 'tableWrapper'
    this.dom.append(table)
    this.dom.addEventListener('scroll', () => prepareTableMasks([this.dom]), { passive: true })
    this.sizes.observe(this.dom)
    this.sizes.observe(table)
  }

  update(node: Node): boolean {
    return node.type === this.node.type
  }

  /**
   * Attributes changed on the wrapper itself are no edit; every other change still reaches the
   * editor.
   */
  ignoreMutation({ type, target }: ViewMutationRecord): boolean {
    return type === 'attributes' && target === this.dom
  }

  destroy(): void {
    this.sizes.disconnect()
  }
}
