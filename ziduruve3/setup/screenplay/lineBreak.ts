import { Extension } from '@tiptap/core'

/** Scripts have no breaks within a line, so Shift+Enter is Enter. Without a key of its own it did nothing. */
export const lineBreak = Extension.create({
  name: 'lineBreak',

  addKeyboardShortcuts: () => ({
    'Shift-Enter': ({ editor: { view } }) => {
      const enter = new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13 })
      return Boolean(view.someProp('handleKeyDown', (handle) => handle(view, enter)))
    },
  }),
})
