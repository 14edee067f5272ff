import { commands as core, Extension, findParentNodeClosestToPos, getNodeType } from '@tiptap/core'
import type { Node, NodeType, ResolvedPos } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { onTouchedLines } from '../base/touchedLines'

const isList = ({ type }: Node) => type.isInGroup('list')

/** Where lines start. Those of a table or a footnote take no style of the lines around them. */
function lineStarts(doc: Node, from = 0, to = doc.content.size): number[] {
  const starts: number[] = []
  doc.nodesBetween(from, to, (node, position) => {
    if (node.isTextblock) starts.push(position + 1)
    return !node.isTextblock && !node.type.spec.isolating
  })
  return starts
}

export const selectedLines = ({ doc, selection: { from, to } }: Transaction): ResolvedPos[] =>
  lineStarts(doc, from, to).map((start) => doc.resolve(start))

/** Acts with the caret in one selected line after the other. */
export function onEachLine(tr: Transaction, act: (isLast: boolean) => void): void {
  const lines = lineStarts(tr.doc, tr.selection.from, tr.selection.to)
  if (lines.length < 2) return act(true)
  const { from, to } = TextSelection.between(tr.selection.$from, tr.selection.$to)
  const first = lineStarts(tr.doc).indexOf(lines[0]!)
  const last = first + lines.length - 1
  // A line may take others of its item along, but their order stays.
  const placeIn = (line: number, offset = 0) => {
    const start = lineStarts(tr.doc)[line]!
    return Math.min(start + Math.max(offset, 0), tr.doc.resolve(start).end())
  }
  for (let line = last; line >= first; line--) {
    tr.setSelection(TextSelection.create(tr.doc, placeIn(line)))
    act(line === last)
  }
  const start = placeIn(first, from - lines[0]!)
  tr.setSelection(TextSelection.create(tr.doc, start, placeIn(last, to - lines.at(-1)!)))
}

/** Quotes all selected lines, around what a quotation cannot hold, or none where all are quoted. */
export const toggleQuotes = onTouchedLines((type: NodeType) => (props) => {
  const { tr, dispatch, can, chain, commands } = props
  const lines = selectedLines(tr)
  // The core would quote a quotation among them once more.
  const areTogether = new Set(lines.map(($line) => $line.node(-1))).size === 1
  if (areTogether && can().toggleWrap(type)) return commands.toggleWrap(type)
  const isQuoted = ($line: ResolvedPos) => $line.depth > 1 && $line.node(-1).type === type
  if (lines.every(isQuoted)) return commands.clearNodes()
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
