/*
 * Defines the bullet, numbered and description lists, which share one item type and one way of
 * toggling. Their toggle commands take the place of the inherited ones.
 */
import { type Command, Node } from '@tiptap/core'
import { BulletList, OrderedList } from '@tiptap/extension-list'
import { chosen } from '../base/chosenDefaults'
import { keptTerms } from './keptTerms'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    descriptionList: { toggleDescriptionList(): ReturnType }
  }
}

/** An item begins with a plain paragraph, which has no alignment. */
function toggleList(name: string): Command {
  return ({ chain }) => chain().unsetTextAlign().setParagraph().toggleList(name, 'listItem').run()
}

export const bulletList = chosen(BulletList).extend({
  addCommands: () => ({ toggleBulletList: () => toggleList('bulletList') }),
})

export const orderedList = chosen(OrderedList).extend({
  addCommands: () => ({ toggleOrderedList: () => toggleList('orderedList') }),
})

/**
 * The term of an item is not a node here: it sits in the attribute of the listItem, so a plugin
 * has to rescue it when the words leave the list.
 */
export const descriptionList = Node.create({
  name: 'descriptionList',
  group: 'block list',
  content: 'listItem+',
  parseHTML: () => [{ tag: 'dl' }],
  renderHTML: ({ HTMLAttributes }) => ['dl', HTMLAttributes, 0],
  addCommands: () => ({ toggleDescriptionList: () => toggleList('descriptionList') }),
  addProseMirrorPlugins: () => [keptTerms()],
})
