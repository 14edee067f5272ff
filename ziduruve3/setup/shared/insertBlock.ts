import type { Command, JSONContent } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/**
 * Inserts a block without text and puts the caret in the line after it, which it adds where there
 * is none. The core would leave the block selected, for the next key to replace.
 */
export function insertBlock(block: JSONContent & { type: string }): Command {
  return ({ commands, tr, view, dispatch }) => {
    if (!dispatch) return true
    if (!commands.insertContent(block)) return false
    const { $to } = tr.selection
    if ($to.nodeBefore?.type.name === block.type) {
      const isLineMissing = !$to.nodeAfter || $to.nodeAfter.isAtom
      const line = isLineMissing && $to.parent.type.contentMatch.defaultType?.createAndFill()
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
