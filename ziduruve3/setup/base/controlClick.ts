import { Extension } from '@tiptap/core'
import { Plugin, TextSelection } from '@tiptap/pm/state'

/**
 * Who holds Ctrl for the next paste clicks where it is to go. The core would select the whole line, and the
 * words would come after it.
 */
export const controlClick = Extension.create({
  name: 'controlClick',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleClickOn({ state, dispatch }, pos, node, _start, event, isDirect) {
          if (!isDirect || node.isAtom || !(event.ctrlKey || event.metaKey)) return false
          const $head = state.doc.resolve(pos)
          const $anchor = event.shiftKey ? state.selection.$anchor : $head
          dispatch(state.tr.setSelection(TextSelection.between($anchor, $head)))
          return true
        },
      },
    }),
  ],
})
