import { Plugin, type PluginSpec, TextSelection } from '@tiptap/pm/state'

type KeyHandler = NonNullable<NonNullable<PluginSpec<unknown>['props']>['handleKeyDown']>

/**
 * An arrow that leaves selected words goes to their end. The plugins for tables and for the caret
 * between blocks would lead on to the next cell or block, and the next words would stand there.
 */
export function leavingWords({ spec }: Plugin): Plugin {
  const handleKeyDown: KeyHandler = function (this: Plugin, view, event) {
    const { selection } = view.state
    const leavesWords =
      selection instanceof TextSelection &&
      !selection.empty &&
      !event.shiftKey &&
      /^Arrow(Left|Right)$/.test(event.key)
    return !leavesWords && spec.props?.handleKeyDown?.call(this, view, event)
  }
  return new Plugin({ ...spec, props: { ...spec.props, handleKeyDown } })
}
