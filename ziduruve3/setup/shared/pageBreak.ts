import { Node } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'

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
    return {
      setPageBreak:
        () =>
        ({ commands, tr, dispatch }) => {
          if (!dispatch) return true
          commands.insertContent({ type: this.name })

          // The caret is either in the block after the break already, or on the break.
          const { $to } = tr.selection
          if ($to.nodeBefore?.type === this.type) {
            const filler = $to.nodeAfter ? null : $to.parent.type.contentMatch.defaultType
            const line = filler?.createAndFill()
            if (line) tr.insert($to.pos, line)
            tr.setSelection(Selection.near(tr.doc.resolve($to.pos)))
          }
          tr.scrollIntoView()
          return true
        },
    }
  },
})
