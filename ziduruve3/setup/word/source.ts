import { type Command, Extension, Mark } from '@tiptap/core'
import type { ResolvedPos, Schema } from '@tiptap/pm/model'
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

const breakFormula: Command = ({ state: { schema, selection }, tr }) => {
  const { $from, $to } = selection
  const isInFormula = (end: ResolvedPos) =>
    schema.marks.source!.isInSet(end.marks())?.attrs['data-source'] === 'block-tex'
  if (!$from.sameParent($to) || !isInFormula($from) || !isInFormula($to)) return false
  tr.replaceSelectionWith(schema.nodes.hardBreak!.create()).scrollIntoView()
  return true
}

/** A displayed formula that gets one more line stays a formula. */
export const linesInFormula = Extension.create({
  name: 'linesInFormula',
  // Before the core's keys.
  priority: 200,

  addKeyboardShortcuts() {
    const breakLine = () => this.editor.commands.command(breakFormula)
    return { Enter: breakLine, 'Shift-Enter': breakLine, 'Mod-Enter': breakLine }
  },
})

/** For which kind of document an editor was set up. */
export const formatOf = ({ marks }: Schema): Format => (marks.source ? 'html' : 'md')
