import { Mark } from '@tiptap/core'
import type { Schema } from '@tiptap/pm/model'
import type { Schema as Format } from '../../formats/html/htmlToEditorHtml'
import { textAttribute } from '../shared/attributes'

/** Words that stand for a formula, a note or a citation. */
export const source = Mark.create({
  name: 'source',
  inclusive: false,
  // Innermost, so that a bold formula is still one.
  priority: 1,

  addAttributes: () => ({
    'data-source': textAttribute('data-source'),
    tex: textAttribute('tex', null),
    name: textAttribute('name', null),
    wrapped: textAttribute('wrapped', null),
  }),
  parseHTML: () => [{ tag: 'span[data-source]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', HTMLAttributes, 0],
})

/** For which kind of document an editor was set up. */
export const formatOf = ({ marks }: Schema): Format => (marks.source ? 'html' : 'md')
