import { InputRule, markInputRule } from '@tiptap/core'
import type { MarkType } from '@tiptap/pm/model'

type Typed = Parameters<InputRule['handler']>[0]
export type Condition = (typed: Typed) => boolean

/** The rule, where the condition holds. Elsewhere the typed text stays as it is. */
export function onlyWhere(holds: Condition, { find, undoable, handler }: InputRule): InputRule {
  return new InputRule({
    find,
    undoable,
    handler: (typed) => (holds(typed) ? handler(typed) : null),
  })
}

/** Markers enclose their words closely. In "2 * 3 * 4" and "Name: _ Age: _" they are text. */
export const enclosesWords: Condition = ({ match }) => !/^[\s.,;:!?)]|\s$/.test(match.at(-1) ?? '')

/** Formats what stands between markers, and removes them. */
export function emphasisRule(find: RegExp, type: MarkType): InputRule {
  return onlyWhere(
    (typed) =>
      enclosesWords(typed) &&
      // In a line without emphasis the core's rule would swallow the markers.
      typed.state.doc.resolve(typed.range.from).parent.type.allowsMarkType(type),
    markInputRule({ find, type }),
  )
}
