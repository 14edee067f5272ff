import { Extension } from '@tiptap/core'
import { Plugin, Selection } from '@tiptap/pm/state'

/**
 * Linux pastes at a middle click, which the browser may do before it has told the editor core that the
 * caret is there.
 */
export const middleClick = Extension.create({
  name: 'middleClick',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          mousedown(view, { button, clientX, clientY }) {
            const place = button === 1 && view.posAtCoords({ left: clientX, top: clientY })
            if (!place) return
            const { doc, tr } = view.state
            view.dispatch(tr.setSelection(Selection.near(doc.resolve(place.pos))))
          },
        },
      },
    }),
  ],
})
