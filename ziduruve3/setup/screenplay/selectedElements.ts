import type { Command, CommandProps } from '@tiptap/core'
import { Fragment, type Node, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { type Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { linesOfHalf, wholeBlocks } from '../base/belowElement'
import { isOneLine } from '../base/wholeLines'
import { areActions, createLine, isEmptyLine, moveCaret } from './lines'

/**
 * Where whole lines are selected, some of them in speeches or scene headings: what is left of the first and the last
 * element. Behind its title, a heading has only the number.
 */
export function linesBeside({ $from, $to }: Selection): Record<'above' | 'below', Node[]> | null {
  const depths = [$from.depth, $to.depth]
  if (!depths.includes(2) || Math.min(...depths) === 0 || Math.max(...depths) > 2) return null
  const isInNumber = $from.index(1) > 0 && isOneLine($from.node(1))
  const areLines = $from.parentOffset === 0 && $to.pos === $to.end() && $from.pos < $to.pos
  if (!areLines || isInNumber) return null
  const above = $from.depth === 2 ? $from.node(1).children.slice(0, $from.index(1)) : []
  const hasBelow = $to.depth === 2 && !isOneLine($to.node(1))
  return { above, below: hasBelow ? $to.node(1).children.slice($to.index(1) + 1) : [] }
}

/** From the start of an element to the end of one, so that nobody means to keep any of it. */
function areElements(selection: Selection): boolean {
  const rest = linesBeside(selection)
  return rest !== null && rest.above.length + rest.below.length === 0
}

/** A script goes above the element that begins at the caret. Beside actions, the core sees to that. */
export const makeRoom: Command = ({ tr }) => {
  if (clearEmptied({ tr })) return true
  const { $from, empty } = tr.selection
  const { depth, parent, pos } = $from
  const isElement = depth === 2 || (parent.type.spec.defining && !isEmptyLine(parent))
  if (!empty || !isElement || pos >= $from.start(1) + depth) return false
  const start = $from.before(1)
  moveCaret(tr.insert(start, createLine(tr, 'paragraph')), start + 1)
  return true
}

/** A word of a heading is a word: only the whole line makes a heading where it is pasted. */
function withoutKind(slice: Slice, { parent, parentOffset }: ResolvedPos, $to: ResolvedPos): Slice {
  const isWhole = parentOffset === 0 && $to.parentOffset === parent.content.size
  if (isWhole || !parent.type.spec.defining) return slice
  const words = parent.content.cut(parentOffset, $to.parentOffset)
  return new Slice(Fragment.from(parent.type.schema.node('paragraph', null, words)), 1, 1)
}

/** A scene's number moves with the whole of its title. */
export function withNumber({ $from, $to }: Selection): Selection | null {
  const isTitle = $to.parent.type.name === 'sceneHeadingTitle' && $to.pos === $to.end()
  if (!isTitle || ($from.sameParent($to) && $from.parentOffset > 0)) return null
  return TextSelection.create($to.doc, $from.pos, $to.end(1) - 1)
}

/** Left open, a whole speech or heading would be torn where it is pasted. Without its name, a speech is lines. */
export function closeElements(slice: Slice, selection: Selection): Slice {
  const { $from, $to } = selection
  if ($from.sameParent($to)) return withoutKind(slice, $from, $to)
  const startsInElement = $from.depth === 2
  if (!startsInElement && $to.depth !== 2) return slice

  // Of the next element, only the start was reached: nothing of it is meant.
  const isBeforeNext = $from.index(0) < $to.index(0) && $to.pos === $to.start(1) + $to.depth - 1
  const end = slice.content.size - (isBeforeNext ? slice.content.lastChild!.nodeSize : 0)
  const lines = slice.content.cut(0, end)
  // A scene's number goes with the whole of its title.
  const endsTitle = $to.parent.type.name === 'sceneHeadingTitle' && $to.pos === $to.end()
  const content = endsTitle ? lines.replaceChild(lines.childCount - 1, $to.node(1)) : lines
  const endsLine = isBeforeNext || ($to.parentOffset > 0 && $to.pos === $to.end())
  const openEnd = endsLine ? 0 : slice.openEnd
  if (startsInElement && $from.index(1) > 0 && content.childCount === 1)
    return new Slice(content.firstChild!.content, 1, openEnd && 1)
  const startsElement = startsInElement && $from.pos === $from.start(1) + 1
  return new Slice(content, startsElement ? 0 : slice.openStart, openEnd)
}

/** Among other elements, the lines of a speech whose name was not copied, or goes on in another line, are action. */
export function withoutHalfSpeeches(slice: Slice, $from: ResolvedPos): Slice {
  const { content, openStart, openEnd } = slice
  const { firstChild: first, lastChild: last } = content
  const isSpeech = (node: Node | null) => node?.type.name === 'characterDialogueBlock'
  const isInElement = $from.depth === 2 && $from.pos > $from.start(1) + 1
  if (!first?.isBlock || isInElement) return slice
  const goesOn = openStart === 2 && isSpeech(first) && $from.parentOffset > 0
  const blocks = content.content.flatMap((node, index) =>
    goesOn && index === 0 ? linesOfHalf(node) : wholeBlocks(node),
  )
  const depthOf = (open: number, node: Node | null) =>
    blocks.includes(node!) ? open : Math.min(open, 1)
  return new Slice(Fragment.from(blocks), depthOf(openStart, first), depthOf(openEnd, last))
}

/** Nobody would keep what a cut has left of a speech or heading, and no script could be pasted there. */
export function clearEmptied({ tr }: Pick<CommandProps, 'tr'>): boolean {
  const { $from, empty } = tr.selection
  if (!empty || $from.depth !== 2 || !$from.node(1).children.every(isEmptyLine)) return false
  const start = $from.before(1)
  tr.replaceWith(start, $from.after(1), createLine(tr, 'paragraph'))
  moveCaret(tr, start + 1)
  return true
}

/** Whole elements that were dragged away leave nothing behind but the blank line that they imply between actions. */
export function removeEmptied(
  dragged: Selection,
  drop: readonly Transaction[],
  tr: Transaction,
): boolean {
  if (!areElements(dragged)) return false
  const place = drop.reduce((place, { mapping }) => mapping.map(place, -1), dragged.from)
  const $place = tr.doc.resolve(place)
  if ($place.depth !== 2 || !$place.node(1).children.every(isEmptyLine)) return false
  const [start, end] = [$place.before(1), $place.after(1)]
  const isBetween = areActions(tr.doc.resolve(start).nodeBefore, tr.doc.resolve(end).nodeAfter)
  if (isBetween) tr.replaceWith(start, end, createLine(tr, 'paragraph'))
  else tr.delete(start, end)
  return true
}
