import { type AnyExtension, InputRule } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { StarterKit } from '@tiptap/starter-kit'
import { withPlainPasting } from './pasting'

function isIsolated($position: ResolvedPos): boolean {
  for (let depth = $position.depth; depth > 0; depth--) {
    if ($position.node(depth).type.spec.isolating) return true
  }
  return false
}

/** A table cell and a footnote hold one paragraph: a typed rule would tear them in two. */
function withGuardedTyping(rule: AnyExtension): AnyExtension {
  return rule.extend({
    addInputRules() {
      const inputRules: InputRule[] = this.parent?.() ?? []
      return inputRules.map(
        ({ find, undoable, handler }) =>
          new InputRule({
            find,
            undoable,
            handler: (typed) => (isIsolated(typed.state.selection.$from) ? null : handler(typed)),
          }),
      )
    },
  })
}

export const starterKit = StarterKit.extend({
  addExtensions() {
    const extensions: AnyExtension[] = this.parent?.() ?? []
    return extensions.map((extension) => {
      if (extension.name === 'horizontalRule') return withGuardedTyping(extension)
      return extension.type === 'mark' ? withPlainPasting(extension) : extension
    })
  },
}).configure({
  paragraph: { HTMLAttributes: { dir: 'auto' } },
  blockquote: false,
  code: false,
  codeBlock: false,
  dropcursor: false,
  link: false,
  trailingNode: false,
  underline: false,
})
