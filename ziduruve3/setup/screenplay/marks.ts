import { InputRule, markInputRule, type Mark } from '@tiptap/core'
import { Bold } from '@tiptap/extension-bold'
import { Italic, starInputRegex } from '@tiptap/extension-italic'
import { Underline } from '@tiptap/extension-underline'
import type { MarkType } from '@tiptap/pm/model'

const DOUBLE_STARS = /(?:^|\s)(\*\*(?!\s+\*\*)([^*]+)\*\*)$/
const DOUBLE_UNDERSCORES = /(?:^|\s)(__(?!\s+__)([^_]+)__)$/
const SINGLE_UNDERSCORES = /(?:^|\s)(_(?!\s+_)([^_]+)_)$/

/** In a line without emphasis the markers stay, where the core's rule would swallow them. */
function emphasisRule(find: RegExp, type: MarkType): InputRule {
  const { handler } = markInputRule({ find, type })
  return new InputRule({
    find,
    handler(input) {
      const line = input.state.doc.resolve(input.range.from).parent
      return line.type.allowsMarkType(type) ? handler(input) : null
    },
  })
}

/** The mark with Fountain's markers in place of Markdown's. */
function writtenWith<Options>(mark: Mark<Options>, patterns: RegExp[]) {
  return mark.extend({
    addInputRules() {
      return patterns.map((find) => emphasisRule(find, this.type))
    },
    // Plain text is read as Fountain, and markup says itself what is bold.
    addPasteRules: () => [],
  })
}

export const marks = [
  writtenWith(Bold, [DOUBLE_STARS, DOUBLE_UNDERSCORES]),
  writtenWith(Italic, [starInputRegex]),
  writtenWith(Underline, [SINGLE_UNDERSCORES]),
]
