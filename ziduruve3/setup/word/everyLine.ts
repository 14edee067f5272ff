import { commands as core, Extension, findParentNodeClosestToPos, getNodeType } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { onTouchedLines } from '../base/touchedLines'

const isList = ({ type }: Node) => type.isInGroup('list')

/** Where the selected lines start. Those of a table or a footnote are no items. */
function selectedLines({ doc, selection: { from, to } }: Transaction): number[] {
  const starts: number[] = []
  doc.nodesBetween(from, to, (node, position) => {
    if (node.isTextblock) starts.push(position + 1)
    return !node.isTextblock && !node.type.spec.isolating
  })
  return starts
}

/**
 * A list that is chosen for lines of several kinds is meant for each of them, as if it were chosen line by line. The
 * core changes only the innermost list, or puts all lines into the item above them.
 */
export const everyLine = Extension.create({
  name: 'everyLine',
  // In place of the core's commands.
  priority: 50,

  addCommands: () => ({
    toggleList: onTouchedLines((list, item, ...values) => (props) => {
      const { tr, dispatch, chain } = props
      const toggle = core.toggleList(list, item, ...values)
      const type = getNodeType(list, tr.doc.type.schema)
      const listAt = (line: number) =>
        findParentNodeClosestToPos(tr.doc.resolve(line), isList)?.node
      const lines = selectedLines(tr)
      const lists = new Set(lines.map(listAt))
      const areItems = [...lists].every((own) => own?.type === type)
      if (lines.length < 2 || (areItems && lists.size === 1)) return toggle(props)
      if (!dispatch) return true

      // From the last line to the first: none moves those above it.
      const { from, to } = TextSelection.between(tr.selection.$from, tr.selection.$to)
      let afterEnd = 0
      for (const line of lines.toReversed()) {
        const isLast = line === lines.at(-1)
        const caret = isLast ? Math.min(to, tr.doc.resolve(line).end()) : Math.max(line, from)
        tr.setSelection(TextSelection.create(tr.doc, caret))
        if (areItems) chain().clearNodes().run()
        else if (listAt(line)?.type !== type) chain().command(toggle).run()
        if (isLast) afterEnd = tr.doc.content.size - tr.selection.to
      }
      const end = tr.doc.content.size - afterEnd
      tr.setSelection(TextSelection.create(tr.doc, tr.selection.from, end))
      return true
    }),
  }),
})
