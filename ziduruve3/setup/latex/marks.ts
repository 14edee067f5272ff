/*
 * Defines the marks of LaTeX text: underline, verbatim code, font family, colour and highlight.
 * Font and colour come from one factory that reads and writes a single style declaration, and
 * colour names are turned into hash form on the way in.
 */
import { type Attributes, type Command, Mark } from '@tiptap/core'
import { Code } from '@tiptap/extension-code'
import { Highlight } from '@tiptap/extension-highlight'
import type {} from '@tiptap/extension-text-style'
import { Underline } from '@tiptap/extension-underline'
import { chosen } from '../base/chosenDefaults'
import { emphasisRule } from '../base/typedRules'
import { hashColor } from './hashColor'
import { textAttributes } from './typedNode'

export const underline = chosen(Underline).extend({
  addInputRules() {
    // The underscore must open the text or follow a blank, so _b_ is underlined and a_b_ is not.
    return [emphasisRule(/(?:^|\s)(_([^_]+)_)$/, this.type)]
  },
})

export const verb = chosen(Code)
  .extend({
    name: 'verb',
    addAttributes: () => textAttributes({ escape: null, starred: 'false' }),
  })
  .configure({ HTMLAttributes: { 'data-type': 'verb' } })

/** Other programs name colours, which the source cannot. */
const withoutName = (color: string) => hashColor(color) ?? color

/** A mark that stands for one declaration in the style of a `span`. */
function styleMark(name: string, attribute: string, property: string, adapt = (it: string) => it) {
  // Quotes go, so "Courier New" is kept as Courier New. A missing declaration reads as an empty
  // string, for which the parse rule below does not match.
  const read = ({ style }: HTMLElement) =>
    adapt(style.getPropertyValue(property).replace(/['"]/g, ''))
  return Mark.create({
    name,
    addAttributes: () => ({
      [attribute]: {
        default: null,
        parseHTML: read,
        // A value that CSS does not know gets no style, but stays in the mark.
        renderHTML: ({ [attribute]: value }) =>
          CSS.supports(property, value) ? { style: `${property}: ${value}` } : {},
      },
    }),
    // As the rule does not consume the span, one with both a font and a colour gets both marks.
    parseHTML: () => [
      { tag: 'span[style]', consuming: false, getAttrs: (span) => (read(span) ? {} : false) },
    ],
    renderHTML: ({ HTMLAttributes }) => ['span', HTMLAttributes, 0],
  })
}

function setOrUnset(name: string, attributes?: Record<string, string>): Command {
  return ({ commands }) =>
    attributes ? commands.setMark(name, attributes) : commands.unsetMark(name)
}

export const fontFamilyTextStyle = styleMark(
  'fontFamilyTextStyle',
  'fontFamily',
  'font-family',
).extend({
  addCommands: () => ({
    setFontFamily: (fontFamily) => setOrUnset('fontFamilyTextStyle', { fontFamily }),
    unsetFontFamily: () => setOrUnset('fontFamilyTextStyle'),
  }),
})

/**
 * A pasted red becomes #ff0000, while rgb(1, 2, 3) is no plain name and stays as it is.
 */
export const colorTextStyle = styleMark('colorTextStyle', 'color', 'color', withoutName).extend({
  addCommands: () => ({
    setColor: (color) => setOrUnset('colorTextStyle', { color }),
    unsetColor: () => setOrUnset('colorTextStyle'),
  }),
})

export const highlight = chosen(Highlight)
  .extend({
    addAttributes() {
      const { color }: Attributes = this.parent?.() ?? {}
      // Only the reading is replaced; the rest of the inherited colour attribute is kept.
      const parseHTML = (mark: HTMLElement) => withoutName(color?.parseHTML?.(mark) ?? '')
      return { color: { ...color, parseHTML } }
    },
  })
  .configure({ multicolor: true })
