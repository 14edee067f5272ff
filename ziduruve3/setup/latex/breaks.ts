/*
 * Builds the breaks of a LaTeX document: the hard break inside a line, and two kinds of rule made
 * from one shared page break node. The rules differ in name and in data-type, by which parsing
 * tells them apart.
 */
import { HardBreak } from '@tiptap/extension-hard-break'
import { chosen } from '../base/chosenDefaults'
import { pageBreak as plainPageBreak } from '../shared/pageBreak'
import { textAttributes } from './typedNode'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    newPage: { setNewPage(): ReturnType }
  }
}

export const hardBreak = chosen(HardBreak).extend({
  addAttributes: () => textAttributes({ name: 'newline' }),

  addCommands() {
    const { type, parent } = this
    return {
      setHardBreak: () => (props) => {
        const { inlineContent, contentMatch, spec } = props.state.selection.$from.parent.type
        // A caption takes no break, and would be cut in two.
        const isRefused = inlineContent && !spec.code && !contentMatch.matchType(type)
        // A code block passes on to the inherited command although its content admits no break
        // node.
        return isRefused ? props.commands.insertContent(' ') : parent!().setHardBreak!()(props)
      },
    }
  },
})

function ruledBreak(name: string, type: string) {
  return plainPageBreak.extend({
    name,
    parseHTML: () => [{ tag: `hr[data-type="${type}"]` }],
    renderHTML: ({ HTMLAttributes }) => ['hr', { 'data-type': type, ...HTMLAttributes }],
  })
}

export const pageBreak = ruledBreak('pageBreak', 'page-break')

export const newPage = ruledBreak('newPage', 'new-page').extend({
  addCommands() {
    // The inherited command returns under a new name alone, so that setPageBreak is not registered
    // twice.
    return { setNewPage: this.parent?.().setPageBreak }
  },
})
