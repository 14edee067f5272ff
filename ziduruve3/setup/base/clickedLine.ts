import { Extension } from '@tiptap/core'
import { Fragment, type Node, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import { withoutLines } from './deletedBlocks'
import { fitted } from './fittedPastes'
import { HOLDERS, insertAbove, isOneLine } from './wholeLines'

/** The line with what makes it one: its list, its quotation, or the scene heading whose number belongs to it. */
function lineAround($words: ResolvedPos): Node | undefined {
  const { parent, depth } = $words
  if (!parent.isTextblock) return undefined
  if (depth === 1 || parent.type.spec.code) return parent
  const holder = $words.node(-1)
  if (holder.type.spec.tableRole) return undefined
  if (isOneLine(holder)) return holder
  if (!HOLDERS.includes(holder.type.name)) return parent
  const line = holder.copy(Fragment.from(parent))
  if (holder.type.name === 'blockquote') return line
  return $words.index(-1) === 0 ? $words.node(-2).copy(Fragment.from(line)) : undefined
}

/** One of several lines of code is mere words. */
function lineOfCode($place: ResolvedPos): TextSelection | null {
  const { doc, parent, parentOffset } = $place
  const text = parent.textContent
  if (!parent.type.spec.code || !text.includes('\n')) return null
  const from = $place.pos - text.slice(0, parentOffset).split('\n').at(-1)!.length
  const to = $place.pos + text.slice(parentOffset).split('\n')[0]!.length
  return TextSelection.create(doc, from, to)
}

/** Its copy is closed at the end, which tells a line from mere words. */
export class ClickedLine extends TextSelection {
  override content(): Slice {
    const openStart = this.$from.parent.type.spec.code ? 1 : 0
    return new Slice(Fragment.from(lineAround(this.$from)), openStart, 0)
  }
}

/** With the list or quotation of which nothing else is left. */
export function deleteLine(tr: Transaction, $words: ResolvedPos): Transaction {
  let { depth } = $words
  const isRest = (holder: Node) => holder.childCount === 1 || isOneLine(holder)
  while (depth > 1 && isRest($words.node(depth - 1))) depth--
  return tr.delete($words.before(depth), $words.after(depth))
}

export function deleteMoved(state: EditorState): Transaction {
  const { tr, selection } = state
  if (!(selection instanceof ClickedLine)) return withoutLines(state) ?? tr.deleteSelection()
  deleteLine(tr, selection.$from)
  return tr
}

/** Whether the line, when it is pasted at once, is again what it was. The caret is then in the one below. */
function comesBack(line: Slice, { selection, tr }: EditorState, before: Node): boolean {
  return insertAbove(tr, fitted(line, selection)) && tr.doc.eq(before)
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
        handleTripleClick({ state, dispatch }, place) {
          const { $from, $to, empty } = state.selection
          const code = lineOfCode(state.doc.resolve(place))
          if (code) {
            dispatch(state.tr.setSelection(code))
            return true
          }
          if (empty || !$from.sameParent($to) || !lineAround($from)) return false
          dispatch(state.tr.setSelection(new ClickedLine($from, $to)))
          return true
        },
      },
      appendTransaction(transactions, { selection, doc }, state) {
        const isCut = transactions.some((given) => given.getMeta('uiEvent') === 'cut')
        if (!isCut || !(selection instanceof ClickedLine)) return null
        const { tr } = state
        deleteLine(tr, state.selection.$from)
        return comesBack(selection.content(), state.apply(tr), doc) ? tr : null
      },
    }),
  ],
})
