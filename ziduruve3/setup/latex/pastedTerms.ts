import { combineTransactionSteps, Extension, getChangedRanges } from '@tiptap/core'
import type { Node, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state'
import { writtenTerm } from './keptTerms'

interface Described {
  term: string
  words: string
  /** The piece begins with its words, and its term may have stayed where they were. */
  isFirst: boolean
}

/** As long as the line's content, so that its places are those in the line. */
const textOf = (line: Node) => line.textBetween(0, line.content.size, '', '\ufffc')

function describedIn({ content }: Slice): Described[] {
  const items: Described[] = []
  let isFirst = true
  content.descendants((node, _position, parent) => {
    const term = parent?.type.name === 'descriptionList' && node.attrs.attribute
    if (term) items.push({ term, words: textOf(node.firstChild!), isFirst })
    if (node.isTextblock) isFirst = false
  })
  return items.filter(({ words }) => words)
}

function hasTerm(doc: Node, term: string): boolean {
  let isThere = false
  doc.descendants(({ type, attrs }) => {
    isThere ||= type.name === 'listItem' && attrs.attribute === term
  })
  return isThere
}

/** Where the words of items now stand without their terms. */
function bareWords(items: Described[], doc: Node, from: number, to: number) {
  const waiting = [...items]
  const found: { position: number; line: Node; term: string }[] = []
  doc.nodesBetween(from, to, (line, position, parent) => {
    if (!line.isTextblock) return
    const text = textOf(line)
    let end = Math.max(from - position - 1, 0)
    for (let [item] = waiting; item; [item] = waiting) {
      const start = text.indexOf(item.words, end)
      if (start < 0) return
      waiting.shift()
      end = start + item.words.length
      const { term, isFirst } = item
      const isKept = line.type.spec.code || parent?.attrs.attribute === term
      if (isKept || (isFirst && hasTerm(doc, term))) continue
      found.push({ position: position + 1 + start, line, term })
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
    let pasted: Described[] = []
    const transformPasted = (slice: Slice) => {
      pasted = describedIn(slice)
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
      if (!isPaste || pasted.length === 0) return null
      const changes = getChangedRanges(combineTransactionSteps(before.doc, [...transactions]))
      const from = Math.min(...changes.map(({ newRange }) => newRange.from))
      const to = Math.max(...changes.map(({ newRange }) => newRange.to))
      for (const { position, line, term } of bareWords(pasted, tr.doc, from, to).reverse())
        tr.insert(position, writtenTerm(term, line))
      pasted = []
      return tr.docChanged ? tr : null
    }
    return [new Plugin({ props: { transformPasted }, appendTransaction })]
  },
})
