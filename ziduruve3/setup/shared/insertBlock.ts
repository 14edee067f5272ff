import type { Command, JSONContent } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

const isEmptyLine = (node: Node) => node.isTextblock && node.content.size === 0

/**
 * Inserts a block without text and puts the caret in the line after it. The core would leave the
 * block selected, for the next key to replace. Unless typing is to go on in the text that follows,
 * it gets a line of its own.
 */
export function insertBlock(block: JSONContent & { type: string }, goesOnInText = false): Command {
  return ({ commands, tr, view, dispatch }) => {
    if (!dispatch) return true
    const { parent, parentOffset } = tr.selection.$to
    const splitsLine = parent.isTextblock && parentOffset < parent.content.size
    if (!commands.insertContent(block)) return false

    const { $to } = tr.selection
    if ($to.nodeBefore?.type.name === block.type) {
      const next = $to.nodeAfter
      const isLineFree = next && !next.isAtom && (splitsLine || goesOnInText || isEmptyLine(next))
      const line = !isLineFree && $to.parent.type.contentMatch.defaultType?.createAndFill()
      if (line) tr.insert($to.pos, line)
      tr.setSelection(Selection.near(tr.doc.resolve($to.pos)))
    }
    tr.scrollIntoView()
    // Without the focus, the editor gets it in the next frame.
    if (view.hasFocus()) queueMicrotask(() => resetCaret(view))
    else requestAnimationFrame(() => resetCaret(view))
    return true
  }
}

/** With a block put in front of an untouched line, Chromium reports the caret there but types elsewhere. */
function resetCaret(view: EditorView): void {
  if (view.isDestroyed || !view.hasFocus()) return
  getSelection()?.removeAllRanges()
  view.focus()
}
