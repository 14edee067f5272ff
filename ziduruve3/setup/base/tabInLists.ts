import { Extension } from '@tiptap/core'

/**
 * In a list, Tab indents. Where an item can go no deeper, it must do nothing: the focus would leave
 * the text, and the next words would press buttons.
 */
export const tabInLists = Extension.create({
  name: 'tabInLists',
  // The items' own keys come first.
  priority: 50,
  addKeyboardShortcuts: () => ({
    Tab: ({ editor }) => editor.isActive('listItem') || editor.isActive('taskItem'),
  }),
})
