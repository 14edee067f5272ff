import { Extension } from '@tiptap/core'
import type { Node, ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin, Selection } from '@tiptap/pm/state'
import { deleteMoved } from '../base/clickedLine'
import { draggedIn } from '../base/drops'

/** TeX drops a table in a figure, too. */
function kindOf({ type, attrs: { name } }: Node): string | null {
  if (type.name !== 'fragment' && type.name !== 'commandFragment') return null
  return /^(?:figure|table)\*?$/.test(name) ? 'float' : name
}

/** How deep the box stands in which what comes would be a box in one of its kind. */
function depthOfKind($place: ResolvedPos, { content }: Slice): number {
  const kinds = new Set(content.content.map(kindOf).filter(Boolean))
  let { depth } = $place
  while (depth > 0 && !kinds.has(kindOf($place.node(depth)))) depth--
  return depth
}

/** Between two slides hardly a line is free. What is dropped or pasted in one would be a slide in a slide. */
export const besideItsKind = Extension.create({
  name: 'besideItsKind',
  // Before what drops and pastes lines.
  priority: 120,

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDrop(view, { clientX: left, clientY: top }, slice, isMoved) {
          const place = view.posAtCoords({ left, top })
          if (!place) return false
          const $place = view.state.doc.resolve(place.pos)
          const depth = depthOfKind($place, slice)
          if (depth === 0) return false

          const before = $place.before(depth)
          const box = (view.nodeDOM(before) as HTMLElement).getBoundingClientRect()
          const at = top < (box.top + box.bottom) / 2 ? before : $place.after(depth)
          const state = draggedIn(view)
          const { from, to } = state.selection
          if (isMoved && at >= from && at <= to) return true
          const tr = isMoved ? deleteMoved(state) : state.tr
          tr.insert(tr.mapping.map(at), slice.content)
          view.dispatch(tr.setMeta('uiEvent', 'drop'))
          return true
        },
        handlePaste({ state, dispatch }, _event, slice) {
          const tr = state.tr.deleteSelection()
          const { $from } = tr.selection
          const depth = depthOfKind($from, slice)
          if (depth === 0) return false
          const at = $from.after(depth)
          tr.insert(at, slice.content)
          tr.setSelection(Selection.near(tr.doc.resolve(at + slice.content.size), -1))
          dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
          return true
        },
      },
    }),
  ],
})
