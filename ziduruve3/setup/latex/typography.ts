import { Extension, textInputRule } from '@tiptap/core'
import { closeDoubleQuote, closeSingleQuote } from '@tiptap/extension-typography'
import { openDoubleQuote, openSingleQuote } from '@tiptap/extension-typography'
import type { ResolvedPos } from '@tiptap/pm/model'
import { curlQuotes } from '../../formats/latex/quotationMarks'

const REPLACEMENTS: [RegExp, string][] = [
  [/\(c\) $/, '©'],
  [/\(tm\) $/, '™'],
  [/\(r\) $/, '®'],
  [/--- $/, '—'],
  [/-- $/, '–'],
]

/** Where a language package is loaded, a straight mark makes an umlaut of the next letter. */
export function withCurledQuotes(text: string, $place: ResolvedPos): string {
  const { parent, parentOffset } = $place
  const isCode = parent.type.spec.code || $place.marks().some(({ type }) => type.spec.code)
  if (isCode) return text
  // Only a lone mark may end what is already there.
  const start = text === '"' ? Math.max(parentOffset - 1, 0) : parentOffset
  return curlQuotes(text, parent.textBetween(start, parentOffset, null, ' '))
}

export const typography = Extension.create({
  name: 'typography',

  onBeforeCreate() {
    this.editor.storage.search.typeset = withCurledQuotes
  },

  addInputRules: () => [
    openDoubleQuote(),
    closeDoubleQuote(),
    openSingleQuote(),
    closeSingleQuote(),
    ...REPLACEMENTS.map(([find, replace]) => textInputRule({ find, replace })),
  ],
})
