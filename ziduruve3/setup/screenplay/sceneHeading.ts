/*
 * Builds scene headings from typed lines or commands and governs the caret in them. A heading is a
 * block of two lines, title and number, and both input rules and commands create it through
 * `placeSceneHeading`, with the number still empty. The number is filled from a mark typed at the
 * end of the title or by typing in its own line. Since that line is easily entered by accident, a
 * plugin and the arrow keys lead the caret past it.
 */
import { Extension, Node, type Command } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node as DocumentNode, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isPopupOpen } from './autocomplete'
import { inputMethodKeys } from './inputMethod'
import {
  caretIn,
  container,
  createLine,
  isEmptyLine,
  isUnforcedTopLine,
  leaveBlock,
  lineRule,
  markedAs,
  moveCaret,
  placeBlock,
  plainLine,
  removeBlock,
} from './lines'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    sceneHeading: {
      insertSceneHeadingText(title: string): ReturnType
      insertSceneHeading(prefix: string, location: string, time: string): ReturnType
    }
  }
}

/**
 * The caret counts from the start of the title: one step enters the heading, another the title.
 * With the heading at 10 and "INT. BAR" as title, the default caret is 10 + 2 + 8 = 20, behind the
 * last letter.
 */
function placeSceneHeading(tr: Transaction, title: DocumentNode, caret = title.content.size): void {
  const lines = [title, createLine(tr, 'sceneHeadingNumber')]
  const position = placeBlock(tr, tr.doc.type.schema.node('sceneHeading', null, lines))
  moveCaret(tr, position + 2 + caret)
}

/**
 * The line becomes the title, less the first `markerLength` characters. A sentence behind the caret stays below it:
 * a new scene was begun in front of that.
 */
function sceneRule(find: RegExp, markerLength: number) {
  return lineRule(
    find,
    ($start) => isUnforcedTopLine($start) && !isPopupOpen(),
    ({ tr, from, to }) => {
      const $line = tr.doc.resolve(from)
      // With the caret before "He waits." those words stay in their own line; "KITCHEN - DAY" has
      // no closing mark and joins the title.
      const isBeforeSentence = /[.!?…]["”’)]*\s*$/.test(tr.doc.textBetween(to, $line.end()))
      const end = isBeforeSentence ? to : $line.end()
      // The content has to be read before the line is deleted below. Marks are taken off first, so
      // that the title gets bare text.
      const { content } = tr.removeMark(from, end).doc.slice(from + markerLength, end)
      moveCaret(tr.delete(from, end), from)
      const title = createLine(tr, 'sceneHeadingTitle').copy(content)
      placeSceneHeading(tr, title, to - from - markerLength)
    },
    // It waits while scenes are suggested, and so can come with a letter: Backspace is meant for that.
    false,
  )
}

export const sceneHeading = container(
  'sceneHeading',
  'scene-heading',
  'sceneHeadingTitle sceneHeadingNumber',
).extend({
  defining: true,

  addCommands: () => ({
    insertSceneHeadingText:
      (title) =>
      ({ tr, dispatch, commands }) => {
        if (!title) return false
        if (dispatch) placeSceneHeading(tr, createLine(tr, 'sceneHeadingTitle', title))
        return commands.focus()
      },
    insertSceneHeading:
      (prefix, location, time) =>
      ({ commands }) => {
        // Without a time its part drops out, dash included: "INT.", "" and "" give "INT.
        // Location".
        const words = [prefix, location || 'Location', time && `- ${time}`]
        return commands.insertSceneHeadingText(words.filter(Boolean).join(' '))
      },
  }),

  // The dot is a mere marker and is cut off, so ".KITCHEN" becomes "KITCHEN". INT or EXT belongs
  // to the title, hence the 0.
  addInputRules: () => [
    // A second dot starts an ellipsis.
    sceneRule(/^\.[^.\n].*\n?$/, 1),
    sceneRule(/^(?:INT|EXT|EST|INT.?\/EXT|I\/E)\.?\s.*\n?$/i, 0),
  ],
})

/**
 * With words in the title, or the caret elsewhere, this returns false and Backspace does its usual
 * work.
 */
const removeEmptyHeading: Command = ({ state, tr }) =>
  isEmptyLine(caretIn(state, 'sceneHeadingTitle')?.parent ?? null) && removeBlock(tr)

/**
 * Enter never splits a title. At its very start, which includes an empty title, a blank line goes
 * in above the whole heading and the caret stays in the title; further on, the caret leaves the
 * heading.
 */
const enterInTitle: Command = ({ state, tr }) => {
  const $caret = caretIn(state, 'sceneHeadingTitle')
  if (!$caret) return false
  if ($caret.parentOffset > 0) return leaveBlock(tr)
  tr.insert($caret.before(1), createLine(tr, 'paragraph'))
  return true
}

const enterInNumber: Command = ({ state, tr }) =>
  caretIn(state, 'sceneHeadingNumber') !== null && leaveBlock(tr)

export const sceneHeadingTitle = plainLine('sceneHeadingTitle', 'scene-heading-title').extend({
  defining: true,

  addInputRules() {
    // A number that is already there is not added to: the mark then stays in the title as text.
    const awaitsNumber = ($start: ResolvedPos) =>
      $start.parent.type === this.type && isEmptyLine($start.node(1).lastChild)
    return [
      lineRule(/^.*\S(\s+#([^\s#]+)#)$/, awaitsNumber, ({ tr, to, match: [, mark, number] }) => {
        // For "INT. BAR #12#" the mark is " #12#", five characters with its blank. It goes first,
        // because the next line finds the number's place from the end of the shortened title.
        tr.delete(to - mark!.length, to)
        tr.insertText(number!, tr.selection.$from.after() + 1)
      }),
    ]
  },

  addKeyboardShortcuts: () => ({
    Enter: ({ editor }) => editor.commands.command(enterInTitle),
    Backspace: ({ editor }) => editor.commands.command(removeEmptyHeading),
  }),

  addProseMirrorPlugins() {
    return [inputMethodKeys(this.editor, { backspace: removeEmptyHeading })]
  },
})

export const sceneHeadingNumber = Node.create({
  name: 'sceneHeadingNumber',
  content: 'text*',
  marks: '',
  ...markedAs('div', 'scene-heading-number'),

  addKeyboardShortcuts: () => ({
    Enter: ({ editor }) => editor.commands.command(enterInNumber),
  }),

  addProseMirrorPlugins() {
    const isInNumber = ({ $from }: Selection) => $from.parent.type === this.type
    return [
      new Plugin({
        // Whatever is deleted below a heading or pasted with one: the next words are no number.
        appendTransaction(changes, before, { selection, tr }) {
          // Undo and redo are left out, so that they can put the caret back into a number.
          const isChange = changes.some(
            (change) => change.docChanged && !isHistoryTransaction(change),
          )
          if (!isChange || !selection.empty || !isInNumber(selection)) return null
          // Typing in the number starts from a caret already there and goes on undisturbed. A
          // click changes no text, so it may enter the number too.
          if (isInNumber(before.selection)) return null
          // One step back from the border between the two lines is the end of the title.
          moveCaret(tr, selection.$from.before() - 1)
          return tr
        },
      }),
    ]
  },
})

/** The browser takes the number for a line below the title, and would stop in it on the way up and down. */
function movePastNumber(view: EditorView, direction: -1 | 1): boolean {
  const { doc, selection, tr } = view.state
  const { $head, empty } = selection
  const caret = getSelection()
  if (!empty || !caret) return false
  // At depth 0, as with a gap cursor, the caret stands between blocks and its own position is the
  // border.
  const start = $head.depth ? $head.before(1) : $head.pos
  const above = doc.resolve(start).nodeBefore
  const isInTitle = $head.parent.type.name === 'sceneHeadingTitle'
  // Down matters in a title alone, and up just below a heading. Elsewhere the key is passed on.
  if (direction > 0 ? !isInTitle : above?.type.name !== 'sceneHeading') return false

  // The browser moves its own caret by a visible line, which keeps the column and respects wrapped
  // titles. The editor's selection follows when the transaction is dispatched.
  const move = () => {
    caret.modify('move', direction < 0 ? 'backward' : 'forward', 'line')
    return doc.resolve(view.posAtDOM(caret.focusNode!, caret.focusOffset))
  }
  if ($head.depth) {
    let $next = move()
    if ($next.parent.type.name === 'sceneHeadingNumber') $next = move()
    tr.setSelection(Selection.near($next, direction)).scrollIntoView()
  } else {
    // Between blocks there is no line to move from, so the end of the title is counted out. With
    // the border at 20 and an empty number of size 2, it is 20 - 2 - 2 = 16.
    moveCaret(tr, start - above!.lastChild!.nodeSize - 2)
  }
  view.dispatch(tr)
  return true
}

export const pastNumbers = Extension.create({
  name: 'pastNumbers',
  // After the lists of suggestions and the gap cursor, which take the arrows too.
  priority: 40,

  addKeyboardShortcuts() {
    return {
      ArrowUp: () => movePastNumber(this.editor.view, -1),
      ArrowDown: () => movePastNumber(this.editor.view, 1),
    }
  },
})
