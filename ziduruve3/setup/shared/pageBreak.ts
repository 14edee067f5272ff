/*
 * Defines a page break, a block without content. As its command passes true to insertBlock, text
 * that follows takes the caret and no empty line is added.
 */
import { Node } from '@tiptap/core'
import { insertBlock } from './insertBlock'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    pageBreak: { setPageBreak(): ReturnType }
  }
}

export const pageBreak = Node.create({
  name: 'pageBreak',
  group: 'block',

  parseHTML: () => [{ tag: 'div.pageBreak' }],
  renderHTML: () => ['div', { class: 'pageBreak' }],

  addCommands() {
    return { setPageBreak: () => insertBlock({ type: this.name }, true) }
  },
})
