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

const isDescribed = ($place: ResolvedPos) =>
  $place.depth > 2 && $place.node(-2).type.name === 'descriptionList'

const beginsItem = ($place: ResolvedPos) => $place.parentOffset === 0 && $place.index(-1) === 0

/** A term that was changed stands there, too. */
function standsBefore($place: ResolvedPos, term: string): boolean {
  if (!isDescribed($place)) return false
  const { attribute } = $place.node(-1).attrs
  return attribute === term || (!!attribute && beginsItem($place))
}

/** A term is source: what is more than words keeps its meaning in a group. Code shows it as it is. */
export function writtenTerm(term: string, { type }: Node): Node[] {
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
    if (mapping.mapResult(position).deleted) continue
    // What was just written or pasted in front of the words lies between these two.
    const [$start, $words] = [-1, 1].map((side) =>
      tr.doc.resolve(tr.mapping.map(mapping.map(position, side), side)),
    ) as [ResolvedPos, ResolvedPos]
    if (standsBefore($start, term) || standsBefore($words, term)) continue
    const isInItem = $words.depth > 1 && $words.node(-1).type.name === 'listItem'
    const isTerm = isDescribed($words) && beginsItem($words)
    // Only a description list shows it.
    if (isInItem && beginsItem($words))
      tr.setNodeAttribute($words.before(-1), 'attribute', isTerm ? term : null)
    if (isTerm) continue
    const { empty, from } = tr.selection
    // What went was in front of the term.
    const isBehindCaret = empty && from === $words.pos && before.selection.from < position
    tr.insert($words.pos, writtenTerm(term, $words.parent))
    if (isBehindCaret) tr.setSelection(TextSelection.create(tr.doc, from))
  }
  return tr.docChanged ? tr : null
}

/** The term of an item is no text of its own, and would go with the item when its words leave the list. */
export const keptTerms = () => new Plugin({ appendTransaction: keepTerms })
