/*
 * Narrows two marks to what they need. A text style is read from spans and marks that set a colour
 * of their own, and a highlight has one colour, which is written only where the browser can paint
 * it.
 */
import { Highlight } from '@tiptap/extension-highlight'
import { TextStyle } from '@tiptap/extension-text-style'

/** A style without a colour says nothing that the document can keep. */
export const textStyle = TextStyle.extend({
  parseHTML: () => [
    {
      tag: 'span[style], mark[style]',
      consuming: false,
      getAttrs: ({ style }) =>
        ['', 'unset', 'inherit', 'initial'].includes(style.color) ? false : {},
    },
    { style: 'color=initial', clearMark: ({ type }) => type.name === 'textStyle' },
  ],
})

export const highlight = Highlight.extend({
  addAttributes: () => ({
    color: {
      default: null,
      // An element without an inline background counts as yellow, so a parsed highlight has a
      // colour.
      parseHTML: ({ style }) => style.backgroundColor || 'yellow',
      renderHTML: ({ color }) =>
        color && CSS.supports('color', color)
          ? { 'data-color': color, style: `background-color: ${color}; color: unset;` }
          : {},
    },
  }),
  addKeyboardShortcuts: () => ({}),
  addInputRules: () => [],
  addPasteRules: () => [],
})
