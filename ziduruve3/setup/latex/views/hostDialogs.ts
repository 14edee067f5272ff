import { findParentNode, type NodeViewProps } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import { Selection } from '@tiptap/pm/state'
import type { LatexDialogs } from '@shared/frames/latex'

/** The dialogs are the host's: a view only asks for one. */
export function latexDialogs(): Partial<LatexDialogs> {
  return (window.commands ?? {}) as Partial<LatexDialogs>
}

/** The dialog's outcome is applied around the caret, so the caret must be in the node. */
export function enterAfterClick(props: NodeViewProps, edge: 'start' | 'end'): void {
  setTimeout(() => {
    const { editor, node, getPos } = props
    const start = getPos()
    if (start === undefined) return
    const { doc, tr } = editor.state
    const inside = doc.resolve(edge === 'start' ? start + 1 : start + node.nodeSize - 1)
    const nearest = Selection.near(inside, edge === 'start' ? 1 : -1)
    // That position may lie in a box within this one, or outside a box without content.
    const owner = findParentNode(({ type }) => type === node.type)(nearest)
    const selection = owner?.pos === start ? nearest : new GapCursor(inside)
    editor.view.dispatch(tr.setSelection(selection))
  })
}
