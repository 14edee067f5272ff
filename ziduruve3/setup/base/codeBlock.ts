import { CodeBlock } from '@tiptap/extension-code-block'
import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { chosen } from './chosenDefaults'
import { leafText } from './fittedPastes'

/**
 * Code holds only text, and the core drops all else from the lines that become code. A formula, a note or a citation
 * is written out there. What has no text, such as a photo or a label, goes below.
 */
function keepLeaves(tr: Transaction, makeCode: () => boolean): boolean {
  const { $from, $to } = tr.selection
  const leaves: { leaf: Node; position: number }[] = []
  tr.doc.nodesBetween($from.start(), $to.end(), (leaf, position) => {
    const isBreak = leaf.type === leaf.type.schema.linebreakReplacement
    if (leaf.isInline && leaf.isLeaf && !leaf.isText && !isBreak) leaves.push({ leaf, position })
  })
  const earlier = tr.mapping.maps.length
  const isDone = makeCode()
  const mapping = tr.mapping.slice(earlier)
  for (const { leaf, position } of leaves.reverse()) {
    const $place = tr.doc.resolve(mapping.map(position))
    if (!$place.parent.type.spec.code) continue
    const { schema } = leaf.type
    const text = leafText(leaf)
    if (text) tr.insert($place.pos, schema.text(text))
    else tr.insert($place.after(), schema.node('paragraph', null, leaf))
  }
  return isDone
}

export const codeBlock = chosen(CodeBlock).extend({
  /** Else Backspace below would take a line into the code, without its formulas and notes. */
  isolating: true,

  addCommands() {
    return {
      ...this.parent?.(),
      toggleCodeBlock:
        (attributes) =>
        ({ tr, commands }) =>
          keepLeaves(tr, () => commands.toggleNode(this.name, 'paragraph', attributes)),
    }
  },
})
