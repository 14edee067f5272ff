import { Extension } from '@tiptap/core'
import { Fragment, type Node, type Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { wholeBlocks } from '../base/belowElement'
import { isOneLine, lineOf } from '../base/wholeLines'
import { areActions, isEmptyLine, moveCaret } from './lines'
import { linesBeside } from './selectedElements'

/** Over a whole title, a copied heading is its title. The core would leave an empty heading on either side. */
function pasteOverTitle({ state, dispatch }: EditorView, { content }: Slice): boolean {
  const { $from, $to, empty } = state.selection
  const title =
    content.childCount === 1 && isOneLine(content.firstChild!) && content.firstChild!.firstChild
  const isWhole = !empty && $from.parentOffset === 0 && $to.pos === $from.end()
  if (!title || !isWhole || $from.parent.type !== title.type) return false
  const tr = state.tr.replaceWith($from.pos, $to.pos, title.content)
  moveCaret(tr, $from.pos + title.content.size)
  dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
  return true
}

const filled = ({ type, attrs }: Node, lines: readonly Node[]): Node =>
  type.createAndFill(attrs, lines)!

/** A name alone begins a speech, and a spoken line is action. */
function asElement(block: Node): Node {
  const { type, content, isTextblock, children } = block
  if (!isTextblock) return filled(block, children)
  const { topNodeType, nodes } = type.schema
  const holders = topNodeType.contentMatch.findWrapping(type)
  if (!holders) return lineOf(nodes.paragraph!, content)
  return holders[0]?.createAndFill(null, block) ?? block
}

const isLine = ({ isTextblock, type }: Node) => isTextblock && !type.spec.code

/** Lines, or those of a speech without its name, go on in the speech of which the lines above are left. */
function joinedElements(pasted: readonly Node[], speech: Node, above: readonly Node[]): Node[] {
  const areLines = pasted.every(isLine)
  const goesOn = (block: Node, index: number) =>
    above.length > 0 && (areLines || (index === 0 && wholeBlocks(block)[0] !== block))
  const elements = pasted
    .filter((block, index) => !goesOn(block, index))
    .flatMap(wholeBlocks)
    .map(asElement)
  if (above.length === 0) return elements
  const { dialogue } = speech.type.schema.nodes
  const spoken = pasted
    .filter(goesOn)
    .flatMap((block) => (areLines ? [block] : block.children))
    .map((line) => (line.type === dialogue ? line : lineOf(dialogue!, line.content)))
  return [filled(speech, [...above, ...spoken]), ...elements]
}

/**
 * Over whole lines of speeches and scenes, others take their place. What is left of the first speech keeps its name,
 * and what is left of the last one goes on in a pasted one. The core would make a name or spoken lines of them.
 */
function pasteOverLines({ state, dispatch }: EditorView, { content: { content } }: Slice): boolean {
  const { doc, selection, tr } = state
  const { $from, $to } = selection
  const rest = linesBeside(selection)
  if (!rest || !content[0]?.isBlock) return false
  const { above, below } = rest
  if ($from.sameParent($to) && (content.every(isLine) || below.length > 0)) return false
  const elements = joinedElements(content, $from.node(1), above)
  if (!doc.type.validContent(Fragment.from(elements))) return false

  const [start, after] = [$from.before(1), $to.after(1)]
  // A speech or heading has blank lines around it that are no lines of the document.
  const blank = doc.type.schema.node('paragraph')
  if ($from.depth === 2 && areActions(doc.resolve(start).nodeBefore, elements[0]))
    elements.unshift(blank)
  const last = elements.at(-1)!
  const isJoined = below.length > 0 && last.type === $to.node(1).type
  // A name that was copied alone has got an empty line.
  const isName = isJoined && isEmptyLine(last.lastChild)
  const end = start + Fragment.from(elements).size - (isName ? 3 : Number(isJoined))
  const lines = isName ? last.children.slice(0, -1) : last.children
  if (isJoined) elements.splice(-1, 1, filled(last, [...lines, ...below]))
  else if (below.length > 0) elements.push(filled($to.node(1), below))
  else if ($to.depth === 2 && areActions(last, doc.resolve(after).nodeAfter)) elements.push(blank)
  tr.replaceWith(start, after, elements)
  tr.setSelection(Selection.near(tr.doc.resolve(end), -1))
  dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
  return true
}

/** The core leads on from a pasted speech into the next name, and what is typed then would change that. */
function stayInPasted(
  transactions: readonly Transaction[],
  { selection: { $to } }: EditorState,
  { doc, selection: { $from, empty }, tr }: EditorState,
): Transaction | null {
  const isPaste = transactions.some((given) => given.getMeta('uiEvent') === 'paste')
  const isBeforeWords = $to.parentOffset < $to.parent.content.size
  if (!isPaste || !empty || isBeforeWords || $from.depth === 0) return null
  const start = $from.before(1)
  const pasted = doc.resolve(start).nodeBefore
  if ($from.pos !== start + $from.depth || !pasted?.type.spec.isolating) return null
  return tr.setSelection(Selection.near(doc.resolve(start), -1))
}

export const pastedElements = Extension.create({
  name: 'pastedElements',
  // Before others look for a place beside what is selected.
  priority: 130,

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handlePaste: (view, _event, slice) =>
          pasteOverTitle(view, slice) || pasteOverLines(view, slice),
      },
      appendTransaction: stayInPasted,
    }),
  ],
})
