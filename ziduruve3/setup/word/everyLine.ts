import { commands as core, Extension, findParentNodeClosestToPos, getNodeType } from '@tiptap/core'
import type { Node, NodeType, ResolvedPos } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { onTouchedLines } from '../base/touchedLines'

const isList = ({ type }: Node) => type.isInGroup('list')

/** The starts of the selected lines. Those of a table or a footnote take no style of the lines around them. */
function selectedLines({ doc, selection: { from, to } }: Transaction): ResolvedPos[] {
  const lines: ResolvedPos[] = []
  doc.nodesBetween(from, to, (node, position) => {
    if (node.isTextblock) lines.push(doc.resolve(position + 1))
    return !node.isTextblock && !node.type.spec.isolating
  })
  return lines
}

/** Acts with the caret in one selected line after the other. */
export function onEachLine(tr: Transaction, act: (isLast: boolean) => void): void {
  const lines = selectedLines(tr)
  if (lines.length < 2) return act(true)
  const { from, to } = TextSelection.between(tr.selection.$from, tr.selection.$to)
  let afterEnd = 0
  // From the last line to the first: none moves those above it.
  for (const $line of lines.toReversed()) {
    const isLast = $line === lines.at(-1)
    const caret = isLast ? Math.min(to, tr.doc.resolve($line.pos).end()) : Math.max($line.pos, from)
    tr.setSelection(TextSelection.create(tr.doc, caret))
    act(isLast)
    if (isLast) afterEnd = tr.doc.content.size - tr.selection.to
  }
  const end = tr.doc.content.size - afterEnd
  tr.setSelection(TextSelection.create(tr.doc, tr.selection.from, end))
}

/** Quotes all selected lines, around what a quotation cannot hold, or none where all are quoted. */
export const toggleQuotes = onTouchedLines((type: NodeType) => (props) => {
  const { tr, dispatch, chain, commands } = props
  const isQuoted = ($line: ResolvedPos) => $line.depth > 1 && $line.node(-1).type === type
  if (selectedLines(tr).every(isQuoted)) return commands.clearNodes()
  if (!dispatch) return true
  onEachLine(tr, (isLast) => {
    if (!isQuoted(tr.selection.$from)) chain().clearNodes().wrapIn(type).run()
    if (isLast) return
    const $end = tr.doc.resolve(tr.selection.$to.after() + 1)
    if ($end.nodeBefore?.type === type && $end.nodeAfter?.type === type) tr.join($end.pos)
  })
  return true
})

/**
 * A style that is chosen for lines of several kinds is meant for each of them, as if it were chosen line by line. The
 * core gives it only to some of them, or puts all lines into the item above them.
 */
export const everyLine = Extension.create({
  name: 'everyLine',
  // In place of the core's commands.
  priority: 50,

  addCommands: () => ({
    setNode: onTouchedLines((...values) => (props) => {
      const isHeld = ($line: ResolvedPos) => $line.depth > 1
      const lines = selectedLines(props.tr)
      if (lines.length > 1 && lines.some(isHeld)) props.commands.clearNodes()
      return core.setNode(...values)(props)
    }),

    toggleList: onTouchedLines((list, item, ...values) => (props) => {
      const { tr, dispatch, chain, commands } = props
      const toggle = core.toggleList(list, item, ...values)
      const type = getNodeType(list, tr.doc.type.schema)
      const listAt = ($line: ResolvedPos) => findParentNodeClosestToPos($line, isList)?.node
      const isItem = ($line: ResolvedPos) => listAt($line)?.type === type
      const lines = selectedLines(tr)
      const areItems = lines.every(isItem)
      if (lines.length < 2 || (areItems && new Set(lines.map(listAt)).size === 1))
        return toggle(props)
      if (areItems) return commands.clearNodes()
      if (!dispatch) return true
      onEachLine(tr, () => {
        if (!isItem(tr.selection.$from)) chain().command(toggle).run()
      })
      return true
    }),
  }),
})
