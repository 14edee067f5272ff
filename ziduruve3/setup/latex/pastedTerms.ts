import { combineTransactionSteps, Extension, getChangedRanges } from '@tiptap/core'
import type { Node, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state'
import { writtenTerm } from './keptTerms'

interface PastedLine {
  /** Of an item, before its first words. */
  term: string
  words: string
}

/** As long as the line's content, so that its places are those in the line. */
const textOf = (line: Node) => line.textBetween(0, line.content.size, '', '\ufffc')

function linesIn({ content }: Slice): PastedLine[] {
  const lines: PastedLine[] = []
  let term = ''
  content.descendants((node, _position, parent) => {
    if (parent?.type.name === 'descriptionList') term = node.attrs.attribute ?? ''
    if (!node.isTextblock) return
    lines.push({ term, words: textOf(node) })
    term = ''
  })
  return lines
}

function hasTerm(doc: Node, term: string): boolean {
  let isThere = false
  doc.descendants(({ type, attrs }) => {
    isThere ||= type.name === 'listItem' && attrs.attribute === term
  })
  return isThere
}

/**
 * Where the words of items now stand without their terms. All lines are looked for in their order: the words of an
 * item may be in an earlier line, too.
 */
function bareWords(pasted: PastedLine[], doc: Node, from: number, to: number) {
  const lines = pasted.filter(({ words }) => words).values()
  let next = lines.next().value
  const found: { position: number; line: Node; term: string }[] = []
  doc.nodesBetween(from, to, (line, position, parent) => {
    if (!line.isTextblock) return
    const text = textOf(line)
    let end = Math.max(from - position - 1, 0)
    for (; next; next = lines.next().value) {
      const { term, words } = next
      const start = text.indexOf(words, end)
      if (start < 0) return
      end = start + words.length
      const isKept = !term || line.type.spec.code || parent?.attrs.attribute === term
      // The piece begins with these words, and their term may have stayed where they were.
      const isCut = next === pasted[0] && hasTerm(doc, term)
      if (!isKept && !isCut) found.push({ position: position + 1 + start, line, term })
    }
  })
  return found
}

/** Items that are pasted into a line or a cell become words there, and their terms with them. */
export const pastedTerms = Extension.create({
  name: 'pastedTerms',
  // Before the piece is made to fit.
  priority: 200,

  addProseMirrorPlugins() {
    let pasted: PastedLine[] = []
    const transformPasted = (slice: Slice) => {
      pasted = linesIn(slice)
      return slice
    }
    const appendTransaction = (
      transactions: readonly Transaction[],
      before: EditorState,
      { tr }: EditorState,
    ) => {
      const isPaste = transactions.some((each) =>
        ['paste', 'drop'].includes(each.getMeta('uiEvent')),
      )
      if (!isPaste || !pasted.some(({ term }) => term)) return null
      const changes = getChangedRanges(combineTransactionSteps(before.doc, [...transactions]))
      // Where a dragged piece was taken from, nothing is new.
      const ranges = changes.map(({ newRange }) => newRange).filter(({ from, to }) => from < to)
      const from = Math.min(...ranges.map(({ from }) => from))
      const to = Math.max(...ranges.map(({ to }) => to))
      for (const { position, line, term } of bareWords(pasted, tr.doc, from, to).reverse())
        tr.insert(position, writtenTerm(term, line))
      pasted = []
      return tr.docChanged ? tr : null
    }
    return [new Plugin({ props: { transformPasted }, appendTransaction })]
  },
})
