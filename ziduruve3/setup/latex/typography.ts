import { Extension, textInputRule } from '@tiptap/core'
import { closeDoubleQuote, closeSingleQuote } from '@tiptap/extension-typography'
import { openDoubleQuote, openSingleQuote } from '@tiptap/extension-typography'

const REPLACEMENTS: [RegExp, string][] = [
  [/\(c\) $/, '©'],
  [/\(tm\) $/, '™'],
  [/\(r\) $/, '®'],
  [/--- $/, '—'],
  [/-- $/, '–'],
]

export const typography = Extension.create({
  name: 'typography',

  addInputRules: () => [
    openDoubleQuote(),
    closeDoubleQuote(),
    openSingleQuote(),
    closeSingleQuote(),
    ...REPLACEMENTS.map(([find, replace]) => textInputRule({ find, replace })),
  ],
})
