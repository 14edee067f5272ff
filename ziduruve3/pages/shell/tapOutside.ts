import type { Editor } from '@tiptap/core'

/** A click in a margin or below the text puts the caret on the nearest line. */
export function onTapOutside(editor: Editor | undefined, event: MouseEvent): void {
  if (!editor?.isEditable) return
  const { view, commands } = editor
  // The commands give the focus only with the next picture, and keys may come before it.
  view.focus()
  // Made by a key or a screen reader, on a tool in the text, a click has no place.
  const isPointed = event.detail > 0
  const target = document.elementFromPoint(event.clientX, event.clientY)
  if (!isPointed || !target?.matches('#text2Wrapper, #text2EditorContent')) {
    commands.focus(null, { scrollIntoView: false })
    return
  }

  const onLeft = event.clientX < window.innerWidth / 2
  const box = view.dom.getBoundingClientRect()
  const { paddingLeft, paddingRight } = getComputedStyle(view.dom)
  const x = onLeft
    ? box.left + parseFloat(paddingLeft) + 1
    : box.right - parseFloat(paddingRight) - 1
  const position = view.posAtCoords({ left: Math.max(x, 0), top: event.clientY })?.pos
  if (!position) {
    commands.focus('end')
    return
  }

  // The end of a wrapped line is also the start of the next, where the caret would be drawn.
  const wraps = !onLeft && view.coordsAtPos(position).top > event.clientY
  commands.focus(wraps ? position - 1 : position)
}
