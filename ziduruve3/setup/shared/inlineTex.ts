/*
 * Defines a formula within a line, with its TeX in one attribute. A command inserts it, and typing
 * does so too: the input rule calls that same command.
 */
import { InputRule, Node } from '@tiptap/core'
import { componentView } from './componentView'
import { textAttribute } from './attributes'
import TexView from './TexView.vue'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    inlineTex: { setInlineTex(tex: string): ReturnType }
  }
}

export const inlineTex = Node.create({
  name: 'inlineTex',
  group: 'inline',
  inline: true,
  atom: true,
  draggable: true,

  addAttributes: () => ({ tex: textAttribute('tex') }),
  parseHTML: () => [{ tag: 'span[data-type="inline-tex"]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', { 'data-type': 'inline-tex', ...HTMLAttributes }],
  addNodeView: () => componentView(TexView),

  addCommands() {
    return {
      setInlineTex:
        (tex) =>
        ({ chain }) =>
          chain().focus().insertContent({ type: this.name, attrs: { tex } }).scrollIntoView().run(),
    }
  },

  addInputRules: () => [
    new InputRule({
      find: /\$([^\s$]+)\$$/,
      // The closing dollar sign of "$a+b$" sets this off: the typed text is deleted and a node
      // with the tex "a+b" takes its place. A blank between the signs, as in "$5 and $", prevents
      // a match.
      handler({ state, range, match: [, tex = ''], chain }) {
        if (!state.selection.empty) return null
        chain().deleteRange(range).setInlineTex(tex).run()
      },
    }),
  ],
})
