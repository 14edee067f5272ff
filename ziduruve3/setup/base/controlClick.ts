import { Extension } from '@tiptap/core'
import { Plugin, Selection } from '@tiptap/pm/state'

/**
 * Who holds Ctrl for the next paste clicks where it is to go. The core would select the whole line, and the
 * words would come after it.
 */
export const controlClick = Extension.create({
  name: 'controlClick',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleClickOn({ state, dispatch }, place, node, _start, { ctrlKey, metaKey }, isDirect) {
          if (!isDirect || node.isAtom || !(ctrlKey || metaKey)) return false
          dispatch(state.tr.setSelection(Selection.near(state.doc.resolve(place))))
          return true
        },
      },
    }),
  ],
})
