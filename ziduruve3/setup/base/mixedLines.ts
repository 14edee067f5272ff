import { Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { Plugin, type Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

type Box = ReturnType<EditorView['coordsAtPos']>

/** Where the browser draws the caret: beside a picture, at the words that it also touches. */
function caretBox(view: EditorView, position: number): Box {
  const { nodeAfter } = view.state.doc.resolve(position)
  return view.coordsAtPos(position, nodeAfter?.isText ? 1 : -1)
}

const endsWords = ({ nodeBefore, nodeAfter }: ResolvedPos) =>
  nodeBefore?.isText && nodeAfter && !nodeAfter.isText

/** Between words and a picture in the line below them, browsers draw a caret that was set at the picture. */
function drawBehindWords(change: 'extend' | 'move') {
  const selection = document.getSelection()
  selection?.modify(change, 'backward', 'character')
  selection?.modify(change, 'forward', 'lineboundary')
}

/** What stands in one line overlaps, however high it is. */
function isOnNextLine(from: Box, to: Box, direction: number): boolean {
  const overlap = direction < 0 ? to.bottom - from.top : from.bottom - to.top
  return overlap <= Math.min(from.bottom - from.top, to.bottom - to.top) / 2
}

/**
 * The position nearest to `left` in the next line of the same paragraph. Undefined where there is none, or
 * only words lead there: browsers know on which side of a wrapped line's end the caret stands.
 */
function onNextLine(view: EditorView, $head: ResolvedPos, direction: number, left: number) {
  const [start, end] = [$head.start(), $head.end()]
  const edge = direction < 0 ? start : end
  const behind = Math.min(end, Math.max(start, $head.pos - direction))
  let line = caretBox(view, $head.pos)
  let nearest: { position: number; distance: number } | undefined
  for (let position = $head.pos; position !== edge;) {
    position += direction
    const box = caretBox(view, position)
    if (isOnNextLine(line, box, direction)) {
      if (nearest) break
      const [from, to] = [position, behind].toSorted((a, b) => a - b) as [number, number]
      if (view.state.doc.textBetween(from, to).length === to - from) return
      line = box
    } else if (!nearest) continue
    const distance = Math.abs(box.left - left)
    if (!nearest || distance < nearest.distance) nearest = { position, distance }
  }
  return nearest?.position
}

/**
 * From words beside a picture that fills its line, or from an empty line between two breaks, browsers lead to
 * the start or end of the whole text, past the next line, or nowhere.
 */
export const mixedLines = Extension.create({
  name: 'mixedLines',
  // After the lists of suggestions, which take the arrows while they are open.
  priority: 50,

  addProseMirrorPlugins() {
    /** Where the caret wants to be again on a longer line. */
    let aim: { selection: Selection; left: number } | undefined
    return [
      new Plugin({
        props: {
          handleKeyDown(view, { key, shiftKey, ctrlKey, altKey, metaKey }) {
            if (!/^Arrow(Up|Down)$/.test(key) || ctrlKey || altKey || metaKey) return false
            const { doc, selection, tr } = view.state
            const direction = key === 'ArrowUp' ? -1 : 1
            const $side = direction < 0 ? selection.$from : selection.$to
            const $head = shiftKey ? selection.$head : $side
            if (!$head.parent.inlineContent) return false
            const left = aim?.selection.eq(selection) ? aim.left : caretBox(view, $head.pos).left
            const position = onNextLine(view, $head, direction, left)
            if (position === undefined) return false
            const anchor = shiftKey ? selection.anchor : position
            tr.setSelection(TextSelection.create(doc, anchor, position)).scrollIntoView()
            view.dispatch(tr)
            if (endsWords(tr.selection.$head)) drawBehindWords(shiftKey ? 'extend' : 'move')
            aim = { selection: tr.selection, left }
            return true
          },
        },
      }),
    ]
  },
})
