import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

/** A press on selected text with an unsteady hand moves nothing. The core would leave an empty line or half a list. */
export const droppedOnItself = Extension.create({
  name: 'droppedOnItself',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDrop(view, { clientX: left, clientY: top }, _slice, isMoved) {
          const place = view.posAtCoords({ left, top })
          const { from, to } = view.state.selection
          return isMoved && place !== null && place.pos >= from && place.pos <= to
        },
      },
    }),
  ],
})
