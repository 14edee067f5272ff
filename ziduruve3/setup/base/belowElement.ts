import { Extension } from '@tiptap/core'
import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import { isBare, isBeforeLine, lineOf, linesIn } from './wholeLines'

/** Where something is pasted or dropped. */
export type Place = Pick<Selection, '$from' | '$to'>

/** Half a speech lacks its name, or has only the end of that. */
function isWhole({ type, content, isTextblock, childCount, firstChild }: Node): boolean {
  if (isTextblock || !type.spec.isolating || type.spec.tableRole) return true
  const isNamed = childCount < 2 || !isBare(firstChild!)
  return isNamed && type.contentMatch.matchFragment(content) !== null
}

/** Half a speech is lines of action. */
export const linesOfHalf = ({ children, type: { schema } }: Node): readonly Node[] =>
  children.map((line) => schema.node('paragraph', null, line.content))

export const wholeBlocks = (node: Node): readonly Node[] =>
  isWhole(node) ? [node] : linesOfHalf(node)

/** Words of a single line, which go on wherever they are pasted. */
const areWords = ({ content, openStart, openEnd }: Slice): boolean =>
  openStart > 0 && openEnd > 0 && content.childCount === 1 && linesIn(content).length === 1

interface Parted {
  /** The rest of a line or speech, which goes on at the caret. */
  lines: readonly Node[]
  below: Node[]
  /** Of what they go below: 1 for the element, 2 for its name, whose speaker says them first. */
  depth: 1 | 2
}

/**
 * What a speech or scene heading cannot hold goes below it: scenes, other speeches, and lines behind a name. The core
 * would tear it in two, or all would be spoken.
 */
function partElements(slice: Slice, { $from }: Place): Parted | null {
  const { content, openStart } = slice
  const element = $from.depth === 2 ? $from.node(1) : null
  const first = content.firstChild
  if (!element?.type.spec.isolating || !first?.isBlock || areWords(slice)) return null
  const { contentMatch } = $from.doc.type
  const { defaultType } = contentMatch
  const next = $from.indexAfter(1)
  const isSpoken = element.canReplaceWith(next, next, $from.parent.type)
  const startsElement = $from.pos === $from.start(1) + 1
  if (!isSpoken && (startsElement || $from.parent.type === defaultType)) return null

  const fits = ({ type }: Node) => element.canReplaceWith(next, next, type)
  const said = content.content.flatMap((block) => (isWhole(block) ? [block] : block.children))
  if (!isSpoken && said.every(fits)) return { lines: [], below: said, depth: 2 }

  const isHalf = first.isTextblock ? openStart > 0 : isSpoken && !isWhole(first)
  const blocks = content.content.slice(Number(isHalf || isBare(first)))
  // Action that follows a speech was never meant to be spoken.
  const isLine = (block: Node) => (first.isTextblock && block.type === defaultType) || fits(block)
  if (blocks.every((block) => isSpoken && isLine(block))) return null
  const spoken = first.isTextblock ? [first] : first.children
  const isSpokenLine = ({ type, isTextblock }: Node) => isTextblock && !contentMatch.matchType(type)
  const below = blocks.flatMap((block) =>
    isSpokenLine(block) ? defaultType!.create(null, block.content) : wholeBlocks(block),
  )
  return { lines: isHalf ? spoken : [], below, depth: 1 }
}

export const goesBelow = (slice: Slice, place: Place): boolean =>
  partElements(slice, place) !== null

export function insertBelow(tr: Transaction, slice: Slice): boolean {
  const parted = partElements(slice, tr.selection)
  if (!parted) return false
  const { $from } = tr.deleteSelection().selection
  const after = $from.after(parted.depth)
  const openEnd = parted.depth === 1 ? slice.openEnd : 0
  const last = tr.steps.length
  tr.replace(after, after, new Slice(Fragment.from(parted.below), 0, openEnd))
  tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.slice(last).map(after)), -1))
  const { type } = $from.parent
  const lines = parted.lines.map((line) =>
    lineOf(type, line.content, line.type === type ? line.attrs : null),
  )
  if (isBeforeLine({ $from, $to: $from })) tr.insert($from.before(), lines)
  else if (lines.length > 0) tr.replace($from.pos, $from.pos, new Slice(Fragment.from(lines), 1, 1))
  return true
}

export const belowElement = Extension.create({
  name: 'belowElement',
  // Before whole lines, which go above the words at the caret.
  priority: 120,

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handlePaste({ state: { tr }, dispatch }, _event, slice) {
          if (!insertBelow(tr, slice)) return false
          dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
          return true
        },
      },
    }),
  ],
})
