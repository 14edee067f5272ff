import { InputRule, type Command } from '@tiptap/core'
import { DOMSerializer, type Node, type ResolvedPos } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { lastRule, undoRule } from '../base/undoEnterRule'
import { textAttribute } from '../shared/attributes'
import { isPopupOpen } from './autocomplete'
import { colorKey, nameRefresh, normalizeName } from './characterName'
import { inputMethodKeys } from './inputMethod'
import {
  caretIn,
  container,
  createLine,
  flagAttribute,
  isEmptyLine,
  leaveBlock,
  lineRule,
  moveCaret,
  placeBlock,
  plainLine,
  removeBlock,
} from './lines'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    characterDialogueBlock: {
      insertCharacterDialogueBlock(cue: string, line: string, dual: boolean): ReturnType
    }
    character: { toggleDual(): ReturnType }
    dialogue: {
      insertDialogue(): ReturnType
      toggleLyrics(): ReturnType
      setLyrics(): ReturnType
      unsetLyrics(): ReturnType
    }
  }
}

/** Leaves the caret at the end of the dialogue line, and returns the end of the cue. */
function placeSpeech(tr: Transaction, text: string, line: string, dual: boolean): number {
  const cue = createLine(tr, 'character', text, { name: normalizeName(text), dual })
  const lines = [cue, createLine(tr, 'dialogue', line)]
  const block = tr.doc.type.schema.node('characterDialogueBlock', null, lines)
  const position = placeBlock(tr, block)
  moveCaret(tr, position + block.nodeSize - 2)
  return position + cue.nodeSize
}

function mayBecomeCue({ depth, parent }: ResolvedPos): boolean {
  const isPlainAction = parent.type.name === 'paragraph' && parent.attrs.textAlign !== 'center'
  return depth === 1 && isPlainAction && !isPopupOpen()
}

/**
 * A name in capitals: MARY, DR. O'NEILL, JÖRG-UWE, GUARD #2, T.J., KING JR. A numbered point is none, nor is what
 * else ends in a full stop or holds a dash between blanks. Only the whole line tells MARY (V.O.) from "MARY (40s)
 * storms in." Many indent a name by Tab.
 */
const CUE_IN_CAPITALS =
  /^\s*(?!INT|EXT|I\/E|\d+\.)([\p{Lu}\d](?:[\p{Lu}ß\d &#]|['’./-](?=[\p{Lu}\d])|\.(?= [^\n])|(?<=\.\p{Lu}| [JS]R)\.(?=[\n^(]))*(?:\([^()\n]+\) *)*)([\n^])$/u

/** The pattern's groups are the cue and the character that ended it. */
function cueRule(find: RegExp) {
  return lineRule(find, mayBecomeCue, ({ tr, from, to, match: [, cue = '', ending] }) => {
    const staysInCue = ending === ' '
    const text = staysInCue ? cue + ending : cue
    const cueEnd = placeSpeech(tr.delete(from, to), text, '', ending === '^')
    if (staysInCue) moveCaret(tr, cueEnd)
  })
}

export const characterDialogueBlock = container(
  'characterDialogueBlock',
  'character-dialogue-block',
  'character dialogue+',
).extend({
  addCommands: () => ({
    insertCharacterDialogueBlock:
      (cue, line, dual) =>
      ({ tr, dispatch, commands }) => {
        if (!cue) return false
        if (dispatch) placeSpeech(tr, cue, line, dual)
        return commands.focus()
      },
  }),

  addInputRules: () => [cueRule(CUE_IN_CAPITALS), cueRule(/^@(.+)([ \n^])$/)],
})

const removeEmptySpeech: Command = ({ state, tr }) =>
  Boolean(caretIn(state, 'character')?.node(1).children.every(isEmptyLine)) && removeBlock(tr)

const enterInCue: Command = ({ tr }) => {
  const { $from } = tr.selection
  if ($from.parent.type.name !== 'character') return false
  moveCaret(tr, $from.after() + 1)
  return true
}

export const character = plainLine('character', 'character').extend({
  addAttributes: () => ({
    dual: flagAttribute('dual'),
    name: {
      ...textAttribute('name'),
      renderHTML: ({ name }) => ({ name, 'data-hash': String(colorKey(name)) }),
    },
  }),

  // The core would draw the line anew for each name, and so break off what an accent key or input method composes.
  addNodeView: () => (props) => {
    const draw = (node: Node) => DOMSerializer.renderSpec(document, node.type.spec.toDOM!(node))
    const { dom, contentDOM } = draw(props.node)
    const element = dom as Element
    return {
      dom,
      contentDOM,
      update(node) {
        for (const { name, value } of (draw(node).dom as Element).attributes)
          element.setAttribute(name, value)
        return true
      },
    }
  },

  addCommands: () => ({
    toggleDual:
      () =>
      ({ editor, commands }) =>
        commands.updateAttributes('character', { dual: !editor.getAttributes('character').dual }),
  }),

  addInputRules() {
    return [
      new InputRule({
        find: /\^+$/,
        handler: ({ state: { tr }, range: { from, to } }) => {
          const $marks = tr.doc.resolve(from)
          if ($marks.parent.type !== this.type) return null
          tr.delete(from, to).setNodeAttribute($marks.before(), 'dual', true)
        },
      }),
    ]
  },

  addKeyboardShortcuts: () => ({
    Enter: ({ editor }) => editor.commands.command(enterInCue),
    Backspace: ({ editor }) => editor.commands.command(removeEmptySpeech),
  }),

  addProseMirrorPlugins() {
    const keys = { backspace: removeEmptySpeech, enter: enterInCue }
    return [nameRefresh(), inputMethodKeys(this.editor, keys)]
  },
})

export const leaveSpeech: Command = ({ state, tr }) => {
  const $caret = caretIn(state, 'dialogue')
  if (!$caret || $caret.parent.content.size > 0 || $caret.after() < $caret.end(1)) return false
  leaveBlock(tr)
  const isOnlyLine = $caret.node(1).childCount === 2
  if (!isOnlyLine) tr.delete($caret.before(), $caret.after())
  return true
}

/** After "ABEL ^" the caret is already in the next line. Enter, with which a script goes there, would leave it. */
const enterAfterDual: Command = ({ state, tr }) => {
  const rule = lastRule(state)
  if (!rule || !caretIn(state, 'dialogue')) return false
  const { text, from, transform } = rule
  // What an accent key has composed stands in the line before the rule applies.
  const key = text || transform.before.textBetween(Math.max(from - 1, 0), from)
  return key === '^' && Boolean(tr.setSelection(state.selection))
}

/** With a blank line below it, as in Fountain, a line such as LATER names no speaker. */
const leaveUnspoken: Command = (props) => {
  const { state, tr } = props
  const rule = lastRule(state)
  if (rule?.text !== '\n' || !caretIn(state, 'dialogue')) return false
  const isForced = rule.transform.before.resolve(rule.from).parent.textContent.startsWith('@')
  if (isForced || !undoRule(props)) return false
  tr.split(tr.selection.from).split(tr.selection.from).scrollIntoView()
  return true
}

const setLyrics =
  (lyrics: boolean): Command =>
  ({ commands }) =>
    commands.updateAttributes('dialogue', { lyrics })

export const dialogue = plainLine('dialogue', 'dialogue').extend({
  marks: 'bold italic underline',

  addAttributes: () => ({ lyrics: flagAttribute('lyrics') }),

  addCommands: () => ({
    insertDialogue:
      () =>
      ({ commands }) =>
        commands.insertContent({ type: 'dialogue' }),
    toggleLyrics: () => (props) => setLyrics(!props.editor.getAttributes('dialogue').lyrics)(props),
    setLyrics: () => setLyrics(true),
    unsetLyrics: () => setLyrics(false),
  }),

  addInputRules() {
    return [
      lineRule(
        /^~$/,
        ({ parent }) => parent.type === this.type,
        ({ tr, from, to }) => tr.delete(from, to).setNodeAttribute(from - 1, 'lyrics', true),
      ),
    ]
  },

  addKeyboardShortcuts: () => ({
    Enter: ({ editor: { commands } }) =>
      [enterAfterDual, leaveUnspoken, leaveSpeech].some((command) => commands.command(command)),
  }),
})
