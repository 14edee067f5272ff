import { Extension } from '@tiptap/core'
import type { Fragment, Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import { deleteMoved } from '../base/clickedLine'
import { draggedIn } from '../base/drops'

const ALONE = /^(?:float|frame|letter)$/

function kindOf({ type, attrs: { name } }: Node): string {
  if (type.name !== 'fragment' && type.name !== 'commandFragment') return ''
  return /^(?:figure|table)\*?$/.test(name) ? 'float' : name
}

/** How deep the box stands in which what comes would be a box in one of its kind. */
function depthOfKind($place: ResolvedPos, content: Fragment, which = /./): number {
  const kinds = content.content.map(kindOf).filter((kind) => which.test(kind))
  let { depth } = $place
  while (depth > 0 && !kinds.includes(kindOf($place.node(depth)))) depth--
  return depth
}

/** Behind the slide, letter or float for which TeX would refuse what comes, or drop it; null where there is none. */
export function behindItsKind($place: ResolvedPos, content: Fragment): number | null {
  const depth = depthOfKind($place, content, ALONE)
  return depth > 0 ? $place.after(depth) : null
}

/** With the caret at their end. */
function insertBoxes(tr: Transaction, at: number, content: Fragment): Transaction {
  tr.insert(at, content)
  return tr.setSelection(Selection.near(tr.doc.resolve(at + content.size), -1))
}

/** Between two boxes there is hardly room for a third: one that is moved to their edge would stand in one of them. */
export const besideItsKind = Extension.create({
  name: 'besideItsKind',
  // Before what drops and pastes lines.
  priority: 120,

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDrop(view, { clientX: left, clientY: top }, { content }, isMoved) {
          const place = view.posAtCoords({ left, top })
          if (!place) return false
          const $place = view.state.doc.resolve(place.pos)
          const depth = depthOfKind($place, content)
          if (depth === 0) return false

          const before = $place.before(depth)
          const box = (view.nodeDOM(before) as HTMLElement).getBoundingClientRect()
          const at = top < (box.top + box.bottom) / 2 ? before : $place.after(depth)
          const state = draggedIn(view)
          const { from, to } = state.selection
          if (isMoved && at >= from && at <= to) return true
          const tr = isMoved ? deleteMoved(state) : state.tr
          view.focus()
          view.dispatch(insertBoxes(tr, tr.mapping.map(at), content).setMeta('uiEvent', 'drop'))
          return true
        },
        handlePaste({ state, dispatch }, _event, { content }) {
          const tr = state.tr.deleteSelection()
          const at = behindItsKind(tr.selection.$from, content)
          if (at === null) return false
          dispatch(insertBoxes(tr, at, content).scrollIntoView().setMeta('uiEvent', 'paste'))
          return true
        },
      },
    }),
  ],
})
