import { InputRule, Node } from '@tiptap/core'
import type { Attribute, Command, ExtendedRegExpMatchArray } from '@tiptap/core'
import type { Node as DocumentNode, ResolvedPos } from '@tiptap/pm/model'
import { Selection, TextSelection, type EditorState, type Transaction } from '@tiptap/pm/state'

/** Above the default of 50, so that a `p` is a plain paragraph only when nothing else claims it. */
export const BEFORE_PARAGRAPH = 60

/** How an element is read and written when its `data-type` tells it apart. */
export function markedAs(tag: string, dataType: string) {
  return {
    parseHTML: () => [{ tag: `${tag}[data-type="${dataType}"]`, priority: BEFORE_PARAGRAPH }],
    renderHTML: ({ HTMLAttributes }: { HTMLAttributes: object }) =>
      [tag, { 'data-type': dataType, ...HTMLAttributes }, 0] as const,
  }
}

/** A line of text and notes, without emphasis. */
export function plainLine(name: string, dataType: string): Node {
  return Node.create({ name, content: 'inline*', marks: '', ...markedAs('p', dataType) })
}

/**
 * Moves the caret out of a line's start or end into a neighbour of another kind. The core would
 * select that line, for the next key to replace.
 */
const toNeighbour =
  (container: string, step: -1 | 1): Command =>
  ({ state, tr }) => {
    const { $from, empty } = state.selection
    const edge = step < 0 ? 0 : $from.parent.content.size
    if (!empty || $from.depth !== 2 || $from.parentOffset !== edge) return false
    const block = $from.node(1)
    const neighbour = block.maybeChild($from.index(1) + step)
    if (block.type.name !== container || !neighbour) return false
    if (neighbour.type === $from.parent.type) return false
    // What is typed next is no part of a scene's number.
    if (neighbour.type.name === 'sceneHeadingNumber') return true
    const line = $from.index(1)
    const isEmptied = step < 0 && isEmptyLine($from.parent)
    if (isEmptied && block.canReplace(line, line + 1)) tr.delete($from.before(), $from.after())
    moveCaret(tr, step < 0 ? $from.before() - 1 : $from.after() + 1)
    return true
  }

/** An element whose lines belong together: editing never joins them with their surroundings. */
export function container(name: string, dataType: string, content: string): Node {
  return Node.create({
    name,
    content,
    group: 'block',
    selectable: false,
    draggable: true,
    isolating: true,
    ...markedAs('div', dataType),
    addKeyboardShortcuts() {
      const { editor } = this
      const back = () => editor.commands.command(toNeighbour(name, -1))
      const on = () => editor.commands.command(toNeighbour(name, 1))
      return {
        Backspace: back,
        'Shift-Backspace': back,
        'Mod-Backspace': back,
        Delete: on,
        'Mod-Delete': on,
      }
    },
  })
}

export function flagAttribute(name: string): Attribute {
  return {
    default: false,
    parseHTML: (element) => element.getAttribute(name) === 'true',
    renderHTML: (attributes) => ({ [name]: String(attributes[name]) }),
  }
}

/** The caret, if there is no selection and it stands in a line of that kind. */
export function caretIn({ selection }: EditorState, lineKind: string): ResolvedPos | null {
  return selection.empty && selection.$from.parent.type.name === lineKind ? selection.$from : null
}

export function isEmptyLine(node: DocumentNode | null): node is DocumentNode {
  return node !== null && node.isTextblock && node.content.size === 0
}

/** Without a blank line between them, both would be one paragraph. */
export const areActions = (...lines: (DocumentNode | null | undefined)[]): boolean =>
  lines.every((line) => line?.type.name === 'paragraph' && line.childCount > 0)

export function createLine(tr: Transaction, kind: string, text = '', attributes = {}) {
  const { schema } = tr.doc.type
  return schema.node(kind, attributes, text ? schema.text(text) : undefined)
}

export function moveCaret(tr: Transaction, position: number): void {
  tr.setSelection(TextSelection.create(tr.doc, position)).scrollIntoView()
}

/** Starts a new paragraph after the top-level element that holds the caret. */
export function leaveBlock(tr: Transaction): true {
  const after = tr.selection.$from.after(1)
  moveCaret(tr.insert(after, createLine(tr, 'paragraph')), after + 1)
  return true
}

/** The caret goes to the end of what stands above: the next words are none of what stands below. */
export function removeBlock(tr: Transaction): true {
  const { $from } = tr.selection
  const start = $from.before(1)
  tr.delete(start, $from.after(1))
  tr.setSelection(Selection.near(tr.doc.resolve(start), -1))
  return true
}

/** In front of the top-level element that begins at the caret, or below the one that holds it. */
export function besideElement($caret: ResolvedPos): number {
  const { depth, pos } = $caret
  if (depth === 0) return pos
  const isAtStart = depth < 3 && pos === $caret.start(1) + depth - 1
  return isAtStart ? $caret.before(1) : $caret.after(1)
}

/** Puts a top-level element at the caret, in place of an empty line or the selected words; returns its position. */
export function insertBlock(tr: Transaction, block: DocumentNode): number {
  // Those of a speech or heading stay: the element goes beside that.
  if (tr.selection instanceof TextSelection && tr.selection.$to.depth < 2) tr.deleteSelection()
  const { $to } = tr.selection
  if ($to.depth === 1 && isEmptyLine($to.parent)) {
    tr.replaceWith($to.before(), $to.after(), block)
    return $to.before()
  }
  const partsLine = $to.depth === 1 && $to.parentOffset > 0 && $to.pos < $to.end()
  if (partsLine) tr.split($to.pos)
  const position = partsLine ? $to.pos + 1 : besideElement($to)
  tr.insert(position, block)
  return position
}

/**
 * Like `insertBlock`, but absorbs the blank line that Fountain habits leave above an element. The caret's own line stays
 * below it, unless another empty one does: each speech would leave one more at the end of the script.
 */
export function placeBlock(tr: Transaction, block: DocumentNode): number {
  const { $from, empty } = tr.selection
  const above = empty && $from.depth === 1 ? tr.doc.resolve($from.before()).nodeBefore : null
  if (!isEmptyLine(above)) return insertBlock(tr, block)
  const position = $from.before() - above.nodeSize
  const below = tr.doc.resolve($from.after()).nodeAfter
  const isSpare = isEmptyLine($from.parent) && isEmptyLine(below)
  tr.replaceWith(position, isSpare ? $from.after() : $from.before(), block)
  return position
}

interface TypedLine {
  /** It already holds the typed character, unless that was Enter. */
  tr: Transaction
  match: ExtendedRegExpMatchArray
  /** The start of the line's text, and the caret. */
  from: number
  to: number
}

/** A typing rule that looks at the caret's line from its start. */
export function lineRule(
  find: RegExp,
  applies: ($start: ResolvedPos) => boolean,
  apply: (line: TypedLine) => void,
  undoable = true,
): InputRule {
  return new InputRule({
    find,
    undoable,
    handler({ state: { tr }, range, match }) {
      const $start = tr.doc.resolve(range.from)
      if ($start.parentOffset > 0 || !applies($start)) return null
      apply({ tr, match, ...range })
    },
  })
}

/** Rules leave the lines inside speeches, headings and tables alone, and forced ones too. */
export function isUnforcedTopLine({ depth, parent }: ResolvedPos): boolean {
  return depth === 1 && parent.type.name !== 'forcedParagraph'
}

/** Past a last element, the core leaves the caret in the line below. */
export function moveToEndOf(pasted: Transaction, tr: Transaction): boolean {
  let end = 0
  for (const map of pasted.mapping.maps) {
    end = map.map(end)
    map.forEach((_from, _to, _newFrom, newTo) => (end = Math.max(end, newTo)))
  }
  const $end = tr.doc.resolve(end)
  if (!$end.nodeBefore || $end.nodeBefore.isLeaf) return false
  tr.setSelection(Selection.near($end, -1))
  return true
}
