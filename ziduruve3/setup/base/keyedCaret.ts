import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/**
 * For 200 ms after a focus, the editor core takes a caret at the very start for a browser's mistake, and
 * moves it back. Once a key was pressed, it is there because of "Home".
 */
export const keyedCaret = Extension.create({
  name: 'keyedCaret',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          keydown(view) {
            const { input } = view as EditorView & { input: { lastFocus: number } }
            input.lastFocus = 0
          },
        },
      },
    }),
  ],
})
