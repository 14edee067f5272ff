import { Plugin, type PluginSpec, type Selection, TextSelection } from '@tiptap/pm/state'

type KeyHandler = NonNullable<NonNullable<PluginSpec<unknown>['props']>['handleKeyDown']>

/** An arrow that may lead out of the words: "left" at their beginning and "right" at their end. */
function isAtEdge({ $head, empty }: Selection, key: string): boolean {
  const edge = key === 'ArrowLeft' ? 0 : $head.parent.content.size
  return empty && $head.parentOffset === edge
}

/**
 * An arrow that leaves selected words goes to their end, and in Hebrew and Arabic, "left" goes on. The
 * plugins for tables and for the caret between blocks would lead to the next cell or block, or a letter
 * back, and the next words would stand there.
 */
export function leavingWords({ spec }: Plugin): Plugin {
  const handleKeyDown: KeyHandler = function (this: Plugin, view, event) {
    const { selection } = view.state
    const staysInWords =
      selection instanceof TextSelection &&
      !event.shiftKey &&
      /^Arrow(Left|Right)$/.test(event.key) &&
      !isAtEdge(selection, event.key)
    return !staysInWords && spec.props?.handleKeyDown?.call(this, view, event)
  }
  return new Plugin({ ...spec, props: { ...spec.props, handleKeyDown } })
}
