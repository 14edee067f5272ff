import type { AnyExtension, InputRule, KeyboardShortcutCommand } from '@tiptap/core'
import type { Plugin } from '@tiptap/pm/state'
import { leavingWords } from './leavingWords'
import { type Condition, enclosesWords, onlyWhere } from './typedRules'

interface Chosen {
  /** The keys that the extension binds. */
  keys?: string
  /** When its typing rules may change the text. Without this they never do. */
  typing?: Condition
  /** What to type instead of what its rule asks for. */
  find?: RegExp
  /** Its hold on clicks, pastes and drops, and what it draws. */
  plugins?: true
}

/** Its own conditions suffice. */
const always: Condition = () => true

/** A line that holds nothing else, as the star between two scenes, is one that was written. */
const beginsWords: Condition = ({ match }) => !match[0].endsWith('\n')

/** Code has no place for a formula or a photo behind the marker. */
const holdsOnlyText: Condition = ({ state, range }) =>
  state.doc
    .resolve(range.from)
    .parent.children.every(
      ({ isText, type }) => isText || type === state.schema.linebreakReplacement,
    )

/** A line across a quotation, a cell or a footnote would tear it in two. */
const standsAmongBlocks: Condition = ({ state }) => {
  const { $from } = state.selection
  const rule = state.schema.nodes.horizontalRule
  const index = $from.index(-1)
  return Boolean(rule && $from.node(-1).canReplaceWith(index, index, rule))
}

/** Dates, years and house numbers begin sentences, too. A list begins with 1, or goes on where one above ended. */
const isListNumber: Condition = (typed) => {
  const number = Number(typed.match[1])
  let isNext = number === 1
  typed.state.doc.nodesBetween(0, typed.range.from, ({ type, attrs, childCount }) => {
    if (type.name === 'orderedList') isNext ||= (attrs.start ?? 1) + childCount === number
  })
  return isNext && beginsWords(typed)
}

/**
 * What the libraries' extensions do besides their part of the schema, for all editors. They would do
 * more with each release, and some of it takes words away: so what is not chosen here is left out.
 */
const CHOSEN: Record<string, Chosen> = {
  // Formats: the keys of every word processor, and the markers that many have learnt to type.
  bold: { keys: 'Mod-b Mod-B', typing: enclosesWords },
  italic: { keys: 'Mod-i Mod-I', typing: enclosesWords },
  underline: { keys: 'Mod-u Mod-U' },
  strike: { keys: 'Mod-Shift-s', typing: enclosesWords },
  code: { keys: 'Mod-e', typing: enclosesWords },
  superscript: { keys: 'Mod-.' },
  subscript: { keys: 'Mod-,' },
  highlight: { keys: 'Mod-Shift-h' },
  // An address that is pasted over words becomes their link; one among words becomes a link itself.
  link: { plugins: true },

  // Blocks: what is typed at the start of a line, before any words.
  paragraph: { keys: 'Mod-Alt-0' },
  heading: {
    keys: 'Mod-Alt-1 Mod-Alt-2 Mod-Alt-3 Mod-Alt-4 Mod-Alt-5 Mod-Alt-6',
    typing: beginsWords,
  },
  blockquote: { keys: 'Mod-Shift-b Backspace' },
  // A row of dashes is one line, drawn once it ends. The library would draw another at every third.
  horizontalRule: { typing: standsAmongBlocks, find: /^(?:-{3,}|—[-—]+|___|\*\*\*)\s$/ },
  hardBreak: { keys: 'Shift-Enter Mod-Enter' },
  image: { typing: always },
  // Three Enters or an arrow lead out of code that ends the text. Their paste of code would tear a cell.
  codeBlock: { keys: 'Mod-Alt-c Backspace Enter ArrowUp ArrowDown', typing: holdsOnlyText },
  textAlign: { keys: 'Mod-Shift-l Mod-Shift-e Mod-Shift-r Mod-Shift-j' },

  // Lists, without the paste that took the first word of "PS. Bring the kettle" for a number.
  bulletList: { keys: 'Mod-Shift-8', typing: beginsWords },
  orderedList: { keys: 'Mod-Shift-7', typing: isListNumber },
  taskList: { keys: 'Mod-Shift-9' },
  listItem: { keys: 'Enter Tab Shift-Tab' },
  taskItem: { keys: 'Enter Tab Shift-Tab', typing: beginsWords },
  // Deleting at the edge of an item joins it with its neighbour, not with the text outside.
  listKeymap: { keys: 'Delete Mod-Delete Backspace Mod-Backspace' },
  listItemBranchingDeleteKeymap: { keys: 'Delete Mod-Delete' },
  taskItemBranchingDeleteKeymap: { keys: 'Delete Mod-Delete' },

  // Tables: from cell to cell, and deleting all cells deletes the table.
  table: { keys: 'Tab Shift-Tab Backspace Mod-Backspace Delete Mod-Delete', plugins: true },

  undoRedo: { keys: 'Mod-z Shift-Mod-z Mod-y Mod-я Shift-Mod-я', plugins: true },
  gapCursor: { plugins: true },
  dropCursor: { plugins: true },
}

/**
 * With Caps Lock, Shift gives the small letter. A key that has nothing to do would then be taken for the
 * one without Shift: a redo too many would undo.
 */
const isShiftedLetter = (key: string) => /Shift.*-\p{L}$/u.test(key)

/** A library's extension with its part of the schema, its commands, and of all else what is chosen. */
export function chosen<Extension extends AnyExtension>(extension: Extension): Extension {
  const { keys = '', typing, find, plugins } = CHOSEN[extension.name] ?? {}
  const withoutPasteRules = extension.extend({ addPasteRules: () => [] })
  return withoutPasteRules.extend({
    addExtensions() {
      const inner: AnyExtension[] = this.parent?.() ?? []
      return inner.map(chosen)
    },
    addKeyboardShortcuts() {
      const all: [string, KeyboardShortcutCommand][] = Object.entries(this.parent?.() ?? {})
      const bound = all.filter(([key]) => keys.split(' ').includes(key))
      return Object.fromEntries(
        bound.map(([key, act]) => [
          key,
          isShiftedLetter(key) ? (props) => act(props) || true : act,
        ]),
      )
    },
    addInputRules() {
      const rules: InputRule[] = typing ? (this.parent?.() ?? []) : []
      if (!typing) return rules
      return rules.map((rule) => onlyWhere(typing, find ? { ...rule, find } : rule))
    },
    addProseMirrorPlugins() {
      const all: Plugin[] = plugins ? (this.parent?.() ?? []) : []
      return all.map((plugin) => (plugin.props.handleKeyDown ? leavingWords(plugin) : plugin))
    },
  }) as Extension
}
