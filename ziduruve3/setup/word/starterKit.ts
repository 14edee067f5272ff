import { Bold } from '@tiptap/extension-bold'
import { StarterKit } from '@tiptap/starter-kit'
import { chosen } from '../base/chosenDefaults'

export const starterKit = chosen(StarterKit).configure({
  paragraph: { HTMLAttributes: { dir: 'auto' } },
  blockquote: false,
  bold: false,
  code: false,
  codeBlock: false,
  document: false,
  dropcursor: false,
  link: false,
  trailingNode: false,
  underline: false,
})

/** The core knows only by a number what an office program leaves plain among bold words. */
export const bold = chosen(Bold).extend({
  parseHTML() {
    return [
      { style: 'font-weight=normal', clearMark: ({ type }) => type.name === this.name },
      ...(this.parent?.() ?? []),
    ]
  },
})
