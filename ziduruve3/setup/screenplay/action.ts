/*
 * Defines the action paragraphs of a screenplay, the forced ones among them, and their centring.
 * Input rules turn typed marks into structure: a line such as `>text<` loses its marks and is
 * centred, and a lone `!` makes a forced paragraph. The centring rule relies on the `textAlign`
 * attribute that the last extension here gives to paragraphs.
 */
import { Node } from '@tiptap/core'
import { Paragraph } from '@tiptap/extension-paragraph'
import { TextAlign } from '@tiptap/extension-text-align'
import { chosen } from '../base/chosenDefaults'
import { BEFORE_PARAGRAPH, isUnforcedTopLine, lineRule } from './lines'
import { releaseBoneyard, releaseLine } from './plainParagraph'

export const paragraph = chosen(Paragraph).extend({
  /** The lines of code, which scripts lack, become lines of their own (`lineBreaks`). */
  parseHTML: () => [{ tag: 'p' }, { tag: 'pre', preserveWhitespace: 'full', priority: 40 }],

  addCommands: () => ({
    // `first` stops at the first command that succeeds, so the plain change of node is the last
    // resort.
    setParagraph:
      () =>
      ({ commands }) =>
        commands.first([releaseLine, releaseBoneyard, () => commands.setNode('paragraph')]),
  }),

  addInputRules: () => [
    lineRule(
      /^>.+<$/,
      ({ parent }) => parent.type.name === 'paragraph',
      ({ tr, from, to }) => {
        // The closing mark goes first, so that `from` still holds for the opening one.
        tr.delete(to - 1, to).delete(from, from + 1)
        tr.setNodeAttribute(from - 1, 'textAlign', 'center')
      },
    ),
  ],
})

/** Action that stays action, whatever it looks like. */
export const forcedParagraph = Node.create({
  name: 'forcedParagraph',
  group: 'block',
  content: 'inline*',

  // The higher priority is needed because the plain `p` rule matches this element too.
  parseHTML: () => [{ tag: 'p[forced="true"]', priority: BEFORE_PARAGRAPH }],
  renderHTML: () => ['p', { forced: 'true' }, 0],

  addInputRules() {
    return [
      lineRule(/^[^\S\n]*!$/, isUnforcedTopLine, ({ tr, from, to }) =>
        tr.delete(from, to).setBlockType(from, from, this.type),
      ),
    ]
  },
})

export const textAlign = chosen(TextAlign)
  .extend({
    addGlobalAttributes: () => [
      {
        types: ['paragraph'],
        attributes: {
          textAlign: {
            default: 'left',
            keepOnSplit: false,
            // Only centring is read or written; any other alignment counts as left, which leaves
            // no style.
            parseHTML: ({ style }) => (style.textAlign === 'center' ? 'center' : 'left'),
            renderHTML: ({ textAlign }) =>
              textAlign === 'center' ? { style: 'text-align: center' } : {},
          },
        },
      },
    ],
  })
  .configure({ types: ['paragraph'], alignments: ['center'] })
