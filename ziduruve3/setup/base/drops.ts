import { Extension } from '@tiptap/core'
import { Plugin, TextSelection } from '@tiptap/pm/state'
import { deleteMoved } from './clickedLine'
import { besideWords, fitted } from './fittedPastes'
import { insertAbove, linesBelow } from './wholeLines'

/**
 * A press on selected text with an unsteady hand moves nothing. The core would leave an empty line or half a list.
 * What is dropped where its blocks do not fit is pasted there as lines.
 */
export const drops = Extension.create({
  name: 'drops',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDrop(view, { clientX: left, clientY: top }, slice, isMoved) {
          const place = view.posAtCoords({ left, top })
          if (!place) return false
          const { selection, doc } = view.state
          if (isMoved && place.pos >= selection.from && place.pos <= selection.to) return true

          const $from = doc.resolve(place.pos)
          const at = { $from, $to: $from }
          const lines = fitted(besideWords(linesBelow(slice, $from), at), at)
          if (lines === slice && !$from.parent.isTextblock) return false
          const tr = isMoved ? deleteMoved(view.state) : view.state.tr
          const start = tr.mapping.map(place.pos)
          const length = tr.doc.content.size
          tr.setSelection(TextSelection.near(tr.doc.resolve(start)))
          if (!insertAbove(tr, lines)) {
            if (lines === slice) return false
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
