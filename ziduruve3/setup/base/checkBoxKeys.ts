import type { EditorView } from '@tiptap/pm/view'

/**
 * A check box in the text keeps the blank and the keys that would change the text at the caret; shortcuts,
 * such as undoing, still reach the text. A letter begins words that are meant for it, whose blanks would tick
 * the box. True for a key that the editor must not heed.
 */
export function isForCheckBox(view: EditorView, event: KeyboardEvent): boolean {
  const { target, key, ctrlKey, metaKey } = event
  const box = target as HTMLElement
  if (ctrlKey || metaKey || !box.matches('[type="checkbox"]')) return false
  if (key === ' ') {
    // Ticked by the browser, it would give the focus to the text, and the next space would write.
    event.preventDefault()
    if (!event.repeat) tick(view, box)
  } else if (key.length === 1) view.focus()
  return true
}

function tick(view: EditorView, box: HTMLElement): void {
  const { doc, tr } = view.state
  const start = doc.resolve(view.posAtDOM(box, 0))
  view.dispatch(tr.setNodeAttribute(start.before(), 'checked', !start.parent.attrs.checked))
}
