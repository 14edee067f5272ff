import { Extension } from '@tiptap/core'
import type { Node, ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin, type Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { adaptSliceToScript } from '../../formats/html/repair/repairHtml'
import { leafText } from '../base/fittedPastes'
import { keepingOuterBlanks, repairPaste } from '../word/pasting'
import { linesOfPage, readFountain, readLines, readScript, writeScript } from './fountainText'
import { caretIn, isEmptyLine, moveToEndOf } from './lines'
import {
  clearEmptied,
  closeElements,
  linesBeside,
  makeRoom,
  removeEmptied,
  withoutHalfSpeeches,
} from './selectedElements'
import { leaveSpeech } from './speech'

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
    const drop = (view: EditorView, { clientX: left, clientY: top, dataTransfer }: DragEvent) => {
      const place = view.posAtCoords({ left, top })
      $drop = place && view.state.doc.resolve(place.pos)
      // From another program's window, as when it is pasted.
      const html = dataTransfer?.getData('text/html') ?? ''
      const text = linesOfPage(dataTransfer?.getData('text/plain') ?? '', html)
      const isForeign = html !== '' && !/data-pm-slice|<td/.test(html)
      if ($drop && isForeign && hasLines(text)) script = readScript(schema, text, $drop)
      queueMicrotask(() => ($drop = script = null))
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
      // Other editors on the same core mark what they copy, too, but a scene heading is a line to them.
      const isForeign =
        hasLines(text) &&
        !html.includes('data-type="scene-heading"') &&
        readFountain(schema, text).content.some(({ type }) => type.name === 'sceneHeading')
      const slice = isForeign ? null : /data-pm-slice="(\d+) (\d+)/.exec(html)
      const [isOwn, openStart, openEnd = '0'] = slice ?? []
      const hasWords = (state.selection.$from.node(1)?.childCount ?? 0) > 2
      const isNext = openStart === '0' || goesBeyondSpeech(text)
      // Right below a speech, as if another Enter had left that speech.
      const hasLeft = hasWords && isNext && commands.command(leaveSpeech)
      if (!hasLeft && openEnd === '0') commands.command(isOwn ? clearEmptied : makeRoom)
      // Speeches that the preview shows side by side stand in a table, and so does all of many a page.
      const isTable = html.includes('<td') && !html.includes('data-pseudo') && !isForeign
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
