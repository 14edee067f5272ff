import { Extension } from '@tiptap/core'
import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'

/** What holds lines of its own. */
export const HOLDERS = ['blockquote', 'listItem', 'taskItem']

/** How many blocks around the words belong to their line: an item and its list, or a quotation. */
function blocksAround($words: ResolvedPos): number | undefined {
  const { parent, depth } = $words
  if (!parent.isTextblock || parent.type.spec.code) return undefined
  if (depth === 1) return 0
  const { type } = $words.node(-1)
  if (type.name === 'blockquote') return 1
  return HOLDERS.includes(type.name) && $words.index(-1) === 0 ? 2 : undefined
}

/** Its copy is closed at both ends, which tells a line from mere words. */
class ClickedLine extends TextSelection {
  override content(): Slice {
    const { $from } = this
    let line = $from.parent
    for (let up = 1; up <= blocksAround($from)!; up++)
      line = $from.node(-up).copy(Fragment.from(line))
    return new Slice(Fragment.from(line), 0, 0)
  }
}

/** How deep the words of a copied line lie in it, or 0 for any other piece. */
function depthOfLine({ content, openStart, openEnd }: Slice): number {
  if (openStart + openEnd > 0) return 0
  let depth = 0
  let inner = content
  while (inner.childCount === 1 && !inner.firstChild!.isInline) {
    const { type, content } = inner.firstChild!
    depth++
    if (type.isTextblock) return type.spec.code ? 0 : depth
    if (!type.isInGroup('list') && !HOLDERS.includes(type.name)) return 0
    inner = content
  }
  return 0
}

export const isClickedLine = (slice: Slice): boolean => depthOfLine(slice) > 0

/** Before the words of another line, a copied line keeps its end. Elsewhere only its words are meant. */
export function openedLine(slice: Slice, { parent, parentOffset }: ResolvedPos): Slice {
  const { content } = slice
  const depth = depthOfLine(slice)
  if (depth === 0) return slice
  const isBeforeWords = parent.isTextblock && parentOffset === 0 && parent.content.size > 0
  if (!isBeforeWords) return new Slice(content, depth, depth)
  return new Slice(content.addToEnd(parent.type.schema.node('paragraph')), depth, 1)
}

/** Dropped behind the words of another line, it is meant for the place below that line. */
export function lineBelow(slice: Slice, { parent, parentOffset }: ResolvedPos): Slice {
  const depth = depthOfLine(slice)
  const isBehindWords = parentOffset > 0 && parentOffset === parent.content.size
  if (depth === 0 || !isBehindWords || parent.type.spec.code) return slice
  const start = parent.type.schema.node('paragraph')
  return new Slice(Fragment.from(start).append(slice.content), 1, depth)
}

/** With the list or quotation of which nothing else is left. */
export function deleteLine(tr: Transaction, $words: ResolvedPos) {
  let { depth } = $words
  while (depth > 1 && $words.node(depth - 1).childCount === 1) depth--
  tr.delete($words.before(depth), $words.after(depth))
}

export function deleteMoved(tr: Transaction) {
  const { selection } = tr
  if (selection instanceof ClickedLine) deleteLine(tr, selection.$from)
  else tr.deleteSelection()
}

/** Whether the line, when it is pasted at once, is again what it was. The caret is then in the one below. */
function comesBack($words: ResolvedPos, below: Selection | null): boolean {
  const around = blocksAround($words)
  if (!below || around === undefined) return false
  const aroundBelow = blocksAround(below.$from)
  const isLastItem = around === 2 && $words.depth === 3 && aroundBelow === 0
  return isLastItem || (aroundBelow === around && below.$from.depth === $words.depth)
}

/**
 * Three clicks select a line. When it is moved, it takes its end along, as in every word processor: it would run
 * into the next one, and leave an empty line behind. Typed over, or deleted, it stays one.
 */
export const clickedLine = Extension.create({
  name: 'clickedLine',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTripleClick({ state, dispatch }) {
          const { $from, $to, empty } = state.selection
          if (empty || !$from.sameParent($to) || blocksAround($from) === undefined) return false
          dispatch(state.tr.setSelection(new ClickedLine($from, $to)))
          return true
        },
      },
      appendTransaction(transactions, { selection }, { doc, tr }) {
        const isCut = transactions.some((given) => given.getMeta('uiEvent') === 'cut')
        if (!isCut || !(selection instanceof ClickedLine)) return null
        const $words = doc.resolve(selection.from)
        if (!comesBack($words, Selection.findFrom(doc.resolve($words.after()), 1))) return null
        deleteLine(tr, $words)
        return tr
      },
    }),
  ],
})
