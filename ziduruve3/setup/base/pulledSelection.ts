import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

/** From here on, the browser drags what is selected under the pointer. */
const DRAG_STARTS_PX = 3

/**
 * The core selects anew when the mouse leaves a selection within one move, as it does when it is quick or the
 * computer is slow. So the core hears of no move before the one at which the browser drags the selection.
 */
export const pulledSelection = Extension.create({
  name: 'pulledSelection',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          mousedown(view, { button, clientX, clientY }) {
            const { from, to } = view.state.selection
            const pressed = view.posAtCoords({ left: clientX, top: clientY })?.pos ?? -1
            if (button !== 0 || pressed < from || pressed > to || from === to) return

            const heard = new AbortController()
            const onWindow = { capture: true, signal: heard.signal }
            const hold = (move: MouseEvent) => {
              move.stopPropagation()
              const way = Math.hypot(move.clientX - clientX, move.clientY - clientY)
              if (way > DRAG_STARTS_PX) heard.abort()
            }
            window.addEventListener('mousemove', hold, onWindow)
            window.addEventListener('mouseup', () => heard.abort(), onWindow)
          },
        },
      },
    }),
  ],
})
