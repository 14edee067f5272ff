import { type Command, type CommandProps, Extension } from '@tiptap/core'
import { DOMParser as SchemaParser, DOMSerializer, Fragment, Slice } from '@tiptap/pm/model'
import type { Node, ResolvedPos, Schema } from '@tiptap/pm/model'
import { Plugin, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { adaptSliceToScript } from '../../formats/html/repair/repairHtml'
import { Converter } from '../../formats/screenplay/converter'
import { FountainFormatter } from '../../formats/screenplay/fountain/formatter'
import { FountainParser } from '../../formats/screenplay/fountain/parser'
import { withPlainBlanks } from '../../formats/screenplay/html/reading'
import { linesOfHalf, wholeBlocks } from '../base/belowElement'
import { leafText } from '../base/fittedPastes'
import { isOneLine } from '../base/wholeLines'
import { keepingOuterBlanks, repairPaste } from '../word/pasting'
import { areActions, caretIn, createLine, isEmptyLine, moveCaret } from './lines'
import { leaveSpeech } from './speech'

const areCells = ({ firstChild }: Fragment) => firstChild?.type.spec.tableRole === 'row'

/** `source` is the text from which the document was read. */
export function writeScript(schema: Schema, content: Fragment, source: string): string {
  const container = document.createElement('div')
  const blocks = areCells(content)
    ? [schema.node('table', null, content)]
    : content.content.flatMap((node) => wholeBlocks(node))
  const serializer = DOMSerializer.fromSchema(schema)
  for (const block of blocks) container.append(serializer.serializeNode(block))
  return new FountainFormatter(source).format(container.innerHTML)
}

export function readFountain(schema: Schema, text: string): Fragment {
  const root = new FountainParser().parseBody(text)
  const html = withPlainBlanks(new Converter().convert(root, 'edit'))
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html')
  return SchemaParser.fromSchema(schema).parse(body, { preserveWhitespace: true }).content
}

/** Lines of action go on in other lines, but not in spoken ones, names and titles. */
function readScript(schema: Schema, text: string, { depth }: ResolvedPos): Slice {
  const content = readFountain(schema, text.replace(/\r\n?/g, '\n'))
  const isOpen = (node: Node | null) => Number(node?.type.name === 'paragraph' && depth !== 2)
  return new Slice(content, isOpen(content.firstChild), isOpen(content.lastChild))
}

/** Whatever the lines look like, they go on from the one that holds the caret. */
function readLines(schema: Schema, text: string, { parent }: ResolvedPos): Slice {
  const kind = parent.type.name === 'dialogue' ? 'dialogue' : 'paragraph'
  // A name or title cannot go on in a line below.
  const isNameOrTitle = ['character', 'sceneHeadingTitle'].includes(parent.type.name)
  const words = isNameOrTitle ? text.replace(/[\r\n]+$/, '') : text
  const lines = words.split(/[\r\n]+/).map((line) => {
    const action = readFountain(schema, `!${line}`).firstChild
    return schema.node(kind, null, action?.content)
  })
  return new Slice(Fragment.from(lines), 1, 1)
}

const hasLines = (text: string) => /[\r\n]/.test(text.trim())
/** An empty line with words after it ends a speech. */
const goesBeyondSpeech = (text: string) => /\n\r?\n/.test(text.trimEnd())

/** Lines between actions, and one that has an empty line to itself, are what they would be in a script. */
function isScript(text: string, selection: Selection): boolean {
  const { depth, parent } = selection.$from
  const isInLine = selection.$from.sameParent(selection.$to)
  // The whole text is selected, or more than a line from the start of an element on.
  if (depth === 0 || (!isInLine && linesBeside(selection)?.above.length === 0)) return true
  const isLine = ({ type }: Node) => type.name === 'paragraph'
  if (parent.type.name === 'dialogue')
    return goesBeyondSpeech(text) && !readFountain(parent.type.schema, text).content.every(isLine)
  // A name or title cannot go on in a line below.
  if (depth === 2 || parent.type.name === 'transition') return hasLines(text)
  const isBetweenActions = depth === 1 && parent.type.name === 'paragraph'
  return isBetweenActions && (/[\r\n]/.test(text) || isEmptyLine(parent))
}

/** A page copies its paragraphs with an empty line between them, and an empty one as a blank. */
function linesOfPage(text: string, html: string): string {
  const lines = text.replace(/\r\n?/g, '\n')
  const areParagraphs =
    /<p\b/i.test(html) &&
    /\n\n[ \u00a0]?\n\n/.test(lines) &&
    !lines.trimEnd().replaceAll('\n\n', '').includes('\n')
  return (areParagraphs ? lines.replaceAll('\n\n', '\n') : lines).replace(/^[ \u00a0]$/gm, '')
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
function removeEmptied(dragged: Selection, drop: readonly Transaction[], tr: Transaction): boolean {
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
export function areElements(selection: Selection): boolean {
  const rest = linesBeside(selection)
  return rest !== null && rest.above.length + rest.below.length === 0
}

/** A script goes above the element that begins at the caret. Beside actions, the core sees to that. */
const makeRoom: Command = ({ tr }) => {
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
function closeElements(slice: Slice, selection: Selection): Slice {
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
function withoutHalfSpeeches(slice: Slice, $from: ResolvedPos): Slice {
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

/** On an empty line, the core keeps only the words of the first one. */
function pasteLyrics({ state, dispatch }: EditorView, slice: Slice): boolean {
  const $caret = caretIn(state, 'dialogue')
  if (!$caret || !isEmptyLine($caret.parent) || !slice.content.firstChild?.attrs.lyrics)
    return false
  const tr = state.tr.setNodeAttribute($caret.before(), 'lyrics', true).replaceSelection(slice)
  dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
  return true
}

/** The core makes a blank of a break. Line separators become lines of their own. */
const INNER_BREAK = /<br\b[^>]*>(?!<(\/|!--))/g
const LINE_SEPARATOR = '\u2028'

/** As plain text, a script is Fountain: so it is copied out, and so it is pasted between elements. */
export const plainText = Extension.create({
  name: 'plainText',

  // Its own notes stay notes.
  transformPastedHTML(html) {
    const isForeign = /data-(own-slice|type="(command|citation|label|inline-tex|block-tex))/
    // A cell holds one line. The core would make cells of the others.
    const hasForeignCells = /<t[dh]\b/i.test(html) && !html.includes('data-pm-slice')
    const repaired = hasForeignCells ? repairPaste(html, 'md') : html
    const adapted = isForeign.test(repaired) ? adaptSliceToScript(repaired) : repaired
    return adapted.replaceAll(INNER_BREAK, LINE_SEPARATOR)
  },

  addProseMirrorPlugins() {
    const { schema } = this.editor
    /** The core would open the first and the last element, whose text then became action. */
    let script: Slice | null = null
    let isScriptPasted = false
    const clipboardTextSerializer = ({ content }: Slice) => {
      const first = content.firstChild!
      const isLine = content.childCount === 1 && first.isTextblock
      if (isLine || first.isInline || first.type.name === 'dialogue')
        return content.textBetween(0, content.size, '\n', leafText)
      const { source } = this.editor.storage.titlePageStorage
      return writeScript(schema, content, source).replace(/\n$/, '')
    }
    const clipboardTextParser = (
      text: string,
      $context: ResolvedPos,
      _plain: boolean,
      { state }: EditorView,
    ) => {
      script = isScript(text, state.selection) ? readScript(schema, text, $context) : null
      return script ?? readLines(schema, text, $context)
    }
    const transformPasted = (slice: Slice, { state }: EditorView) => {
      const pasted = script ?? slice
      isScriptPasted = script !== null
      script = null
      return withoutHalfSpeeches(pasted, $drop ?? state.selection.$from)
    }
    /** The selected lines are those that were dragged. */
    let $drop: ResolvedPos | null = null
    const drop = (view: EditorView, { clientX: left, clientY: top }: DragEvent) => {
      const place = view.posAtCoords({ left, top })
      $drop = place && view.state.doc.resolve(place.pos)
      queueMicrotask(() => ($drop = null))
      return false
    }
    /** The look of lines from another program tells no elements: only their text is a script. */
    const paste = (view: EditorView, event: ClipboardEvent) => {
      const html = event.clipboardData?.getData('text/html') ?? ''
      const plain = event.clipboardData?.getData('text/plain') ?? ''
      const text = html ? linesOfPage(plain, html) : plain
      const { state, commands } = this.editor
      const isElement = () =>
        isScript(text, state.selection) &&
        readFountain(schema, text).firstChild?.type.name !== 'paragraph'
      if (!view.editable || !(hasLines(text) || isElement())) return false
      const [isOwn, openStart, openEnd = '0'] = /data-pm-slice="(\d+) (\d+)/.exec(html) ?? []
      const hasWords = (state.selection.$from.node(1)?.childCount ?? 0) > 2
      const isNext = openStart === '0' || goesBeyondSpeech(text)
      // Right below a speech, as if another Enter had left that speech.
      const hasLeft = hasWords && isNext && commands.command(leaveSpeech)
      if (!hasLeft && openEnd === '0') commands.command(isOwn ? clearEmptied : makeRoom)
      // Speeches that the preview shows side by side stand in a table.
      const isTable = html.includes('<td') && !html.includes('data-pseudo')
      if (!html || isOwn || isTable) return false
      event.preventDefault()
      return view.pasteText(text, event)
    }
    return [
      new Plugin({
        appendTransaction(transactions, { selection }, { tr }) {
          const find = (event: string) =>
            transactions.find((given) => given.getMeta('uiEvent') === event)
          const pasted = isScriptPasted && find('paste')
          const isDone =
            (pasted && moveToEndOf(pasted, tr)) ||
            (find('cut') && clearEmptied({ tr })) ||
            (find('drop') && removeEmptied(selection, transactions, tr))
          return isDone ? tr : null
        },
        props: {
          clipboardTextSerializer,
          clipboardTextParser,
          transformCopied: (slice, { state }) => closeElements(slice, state.selection),
          transformPasted,
          handlePaste: (view, _event, slice) => pasteLyrics(view, slice),
          handleDOMEvents: { paste, drop },
        },
      }),
      keepingOuterBlanks(schema),
    ]
  },
})
