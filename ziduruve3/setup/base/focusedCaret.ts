import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

/**
 * A text that takes the focus gets a caret "at its start", which Chromium reports as one in the first line. Pasting above
 * that line would leave the caret there, and the next words would be typed into what was pasted.
 */
export const focusedCaret = Extension.create({
  name: 'focusedCaret',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          focus() {
            const caret = getSelection()
            if (caret?.isCollapsed) caret.collapse(caret.anchorNode, caret.anchorOffset)
          },
        },
      },
    }),
  ],
})
