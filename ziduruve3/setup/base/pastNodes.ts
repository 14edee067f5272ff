import { Extension } from '@tiptap/core'
import { NodeSelection, Plugin, Selection } from '@tiptap/pm/state'
import { beginsRightToLeft } from '../../formats/textDirection'

/**
 * In Hebrew and Arabic, "left" goes on. From a selected divider, the editor core would lead back, and the
 * next words would stand above it.
 */
export const pastNodes = Extension.create({
  name: 'pastNodes',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown({ state, dispatch }, { key, shiftKey, ctrlKey, altKey, metaKey }) {
          const { selection, tr } = state
          if (!(selection instanceof NodeSelection) || selection.node.isInline) return false
          if (!/^Arrow(Left|Right)$/.test(key) || shiftKey || ctrlKey || altKey || metaKey)
            return false
          const above = Selection.findFrom(selection.$from, -1, true)
          const below = Selection.findFrom(selection.$to, 1, true)
          const words = (above ?? below)?.$from.parent.textContent ?? ''
          const next = key === 'ArrowLeft' ? below : above
          if (!next || !beginsRightToLeft(words)) return false
          dispatch(tr.setSelection(next).scrollIntoView())
          return true
        },
      },
    }),
  ],
})
