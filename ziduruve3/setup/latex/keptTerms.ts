import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { type EditorState, Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'

/** The terms of all description lists, by where the words after them begin. */
function termsIn(doc: Node): Map<number, string> {
  const terms = new Map<number, string>()
  doc.descendants((node, position, parent) => {
    const isDescribed = parent?.type.name === 'descriptionList'
    if (isDescribed && node.attrs.attribute) terms.set(position + 2, node.attrs.attribute)
    return !node.isTextblock
  })
  return terms
}

const beginsItem = ($place: ResolvedPos) =>
  $place.parentOffset === 0 &&
  $place.depth > 1 &&
  $place.node(-1).type.name === 'listItem' &&
  $place.index(-1) === 0

/** A term is source: what is more than words keeps its meaning in a group. Code shows it as it is. */
function written(term: string, { type }: Node): Node[] {
  const { schema } = type
  const isWords = type.spec.code || !/[\\{}$&#^_~%]/.test(term)
  const node = isWords
    ? schema.text(term, [schema.marks.bold!.create()])
    : schema.nodes.group!.create({ group: `{\\bfseries ${term}}` })
  return [node, schema.text(' ')]
}

function keepTerms(
  transactions: readonly Transaction[],
  before: EditorState,
  { tr }: EditorState,
): Transaction | null {
  if (before.doc.eq(tr.doc) || transactions.some(isHistoryTransaction)) return null
  const mapping = new Mapping(transactions.flatMap(({ mapping }) => mapping.maps))
  for (const [position, term] of termsIn(before.doc)) {
    const { pos, deleted } = mapping.mapResult(position)
    const $place = tr.doc.resolve(tr.mapping.map(pos))
    if (deleted || beginsItem($place)) continue
    const { empty, from } = tr.selection
    // Delete was pressed in the line above.
    const isBehindCaret = empty && from === $place.pos && before.selection.to < position
    tr.insert($place.pos, written(term, $place.parent))
    if (isBehindCaret) tr.setSelection(TextSelection.create(tr.doc, from))
  }
  return tr.docChanged ? tr : null
}

/** The term of an item is no text of its own, and would go with the item when its words leave the list. */
export const keptTerms = () => new Plugin({ appendTransaction: keepTerms })
