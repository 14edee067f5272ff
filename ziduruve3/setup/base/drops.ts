import { Extension } from '@tiptap/core'
import type { ResolvedPos, Slice } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, Plugin, Selection, TextSelection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { wordsOfCell } from './cellPastes'
import { insertBelow } from './belowElement'
import { deleteMoved } from './clickedLine'
import { besideWords, fitted } from './fittedPastes'
import {
  areWholeLines,
  insertAbove,
  insertBetween,
  isItem,
  linesAbove,
  linesBelow,
} from './wholeLines'

/** A photo or a formula can be dragged while other words are selected, which stay. */
export function draggedIn({ state, dragging }: EditorView): EditorState {
  const { node } = (dragging ?? {}) as { node?: NodeSelection }
  return node ? state.apply(state.tr.setSelection(node)) : state
}

/** A footnote or a figure, which has a handle. The core puts it beside the line on which it is dropped. */
function isDraggedBlock({ selection }: EditorState): boolean {
  const node = selection instanceof NodeSelection ? selection.node : null
  return Boolean(node?.isBlock && node.type.spec.draggable)
}

/** Beside the words of a cell, their end is meant. The core would add a cell there, or tear the table in two. */
function besideText($place: ResolvedPos): ResolvedPos {
  if (!$place.parent.type.spec.tableRole) return $place
  const { $from } = Selection.near($place, $place.nodeAfter ? 1 : -1)
  return $place.doc.resolve($from.end())
}

/** Whole lines that are dropped between two others go above the lower one, also if that is empty. */
function besideLine($place: ResolvedPos, slice: Slice): ResolvedPos {
  const { parent, depth, doc, pos, nodeBefore } = $place
  const line = parent.isTextblock ? null : Selection.findFrom($place, 1, true)
  const above = line && linesAbove(line.$from, besideWords(slice, line))
  if (above?.words.size === 0) return line!.$from
  if (!areWholeLines(slice)) return $place
  if (parent.isTextblock && parent.childCount === 0 && depth === 1) return doc.resolve(pos - 1)
  // Under the words of the last item.
  return isItem(parent) && nodeBefore?.isTextblock ? doc.resolve(pos - 1) : $place
}

/**
 * A press on selected text with an unsteady hand moves nothing. The core would leave an empty line or half a list.
 * What is dropped where its blocks do not fit is pasted there as lines.
 */
export const drops = Extension.create({
  name: 'drops',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          /** A drag that begins in selected cells selects others, whichever of them it begins in. */
          dragstart({ state: { selection } }, event) {
            const isOfCells = selection instanceof CellSelection && selection.ranges.length > 1
            if (!isOfCells || event.target instanceof Element) return false
            event.preventDefault()
            // The core would end the selection.
            event.stopPropagation()
            return true
          },
        },
        handleDrop(view, { clientX: left, clientY: top }, given, isMoved) {
          const slice = wordsOfCell(given) ?? given
          const place = view.posAtCoords({ left, top })
          if (!place) return false
          const state = draggedIn(view)
          if (view.dragging && isDraggedBlock(state)) return false
          const $from = besideLine(besideText(state.doc.resolve(place.pos)), slice)
          if (!isMoved && !$from.parent.isTextblock) return false
          const { from, to } = state.selection
          if (isMoved && $from.pos >= from && $from.pos <= to) return true

          const at = { $from, $to: $from }
          const lines = fitted(linesBelow(slice, $from), at)
          const isBetween = !$from.parent.isTextblock
          const isForCore = lines === given && $from.pos === place.pos
          if (isForCore && isBetween && !areWholeLines(lines)) return false
          const tr = isMoved ? deleteMoved(state) : state.tr
          const start = tr.mapping.map($from.pos)
          const length = tr.doc.content.size
          tr.setSelection(TextSelection.near(tr.doc.resolve(start)))
          if (isBetween && areWholeLines(lines)) insertBetween(tr, start, lines.content)
          else if (!insertBelow(tr, lines) && !insertAbove(tr, lines)) {
            if (isForCore) return false
            tr.replace(start, start, lines)
          }
          const end = start + tr.doc.content.size - length
          const moved = TextSelection.between(tr.doc.resolve(start), tr.doc.resolve(end))
          tr.setSelection(moved).setMeta('uiEvent', 'drop')
          view.focus()
          view.dispatch(tr)
          return true
        },
      },
    }),
  ],
})
