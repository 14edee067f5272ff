import { StarterKit } from '@tiptap/starter-kit'
import { chosen } from '../base/chosenDefaults'

export const starterKit = chosen(StarterKit).configure({
  paragraph: { HTMLAttributes: { dir: 'auto' } },
  blockquote: false,
  code: false,
  codeBlock: false,
  document: false,
  dropcursor: false,
  link: false,
  trailingNode: false,
  underline: false,
})
