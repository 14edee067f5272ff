/*
 * Sets up bold, italic and underline so that typing Fountain's markers around words applies them.
 */
import type { Mark } from '@tiptap/core'
import { Bold } from '@tiptap/extension-bold'
import { Italic, starInputRegex } from '@tiptap/extension-italic'
import { Underline } from '@tiptap/extension-underline'
import { chosen } from '../base/chosenDefaults'
import { emphasisRule } from '../base/typedRules'

const DOUBLE_STARS = /(?:^|\s)(\*\*(?!\s+\*\*)([^*]+)\*\*)$/
const DOUBLE_UNDERSCORES = /(?:^|\s)(__(?!\s+__)([^_]+)__)$/
/**
 * No underscore may touch the opening one, so "__now_", on its way to bold, is not underlined.
 */
const SINGLE_UNDERSCORES = /(?:^|\s)(_(?!\s+_)([^_]+)_)$/

/** The mark with Fountain's markers in place of Markdown's. */
function writtenWith<Options>(mark: Mark<Options>, patterns: RegExp[]) {
  return chosen(mark).extend({
    // Replaces the mark's own typing rules, so underscores no longer give italics.
    addInputRules() {
      return patterns.map((find) => emphasisRule(find, this.type))
    },
  })
}

export const marks = [
  writtenWith(Bold, [DOUBLE_STARS, DOUBLE_UNDERSCORES]),
  writtenWith(Italic, [starInputRegex]),
  writtenWith(Underline, [SINGLE_UNDERSCORES]),
]
