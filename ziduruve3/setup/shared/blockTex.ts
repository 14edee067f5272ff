/*
 * Defines a block that keeps its TeX in one attribute and has no content. In HTML it is a div told
 * apart by its data-type, which parsing looks for and rendering writes. The command inserts it
 * through insertBlock, so the caret ends behind the formula.
 */
import { Node } from '@tiptap/core'
import { componentView } from './componentView'
import { textAttribute } from './attributes'
import { insertBlock } from './insertBlock'
import TexView from './TexView.vue'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    blockTex: { setBlockTex(tex: string): ReturnType }
  }
}

export const blockTex = Node.create({
  name: 'blockTex',
  group: 'block',
  atom: true,

  addAttributes: () => ({ tex: textAttribute('tex') }),
  parseHTML: () => [{ tag: 'div[data-type="block-tex"]' }],
  renderHTML: ({ HTMLAttributes }) => ['div', { 'data-type': 'block-tex', ...HTMLAttributes }],
  addNodeView: () => componentView(TexView),

  addCommands: () => ({
    setBlockTex:
      (tex) =>
      ({ chain }) =>
        chain()
          .focus()
          .command(insertBlock({ type: 'blockTex', attrs: { tex } }))
          .run(),
  }),
})
