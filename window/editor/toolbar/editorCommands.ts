/*
 * Describes the editor's commands as data: one table couples an icon and a label with what the
 * command does to the frame and, where needed, with tests of whether it is on or may run. A
 * command either calls the frame directly or hands the name of a dialog to `ask`, whose caller
 * then has to collect the missing input. Small builders produce the entries. The state that marks
 * commands as on also yields the name of the paragraph style at the caret.
 */
import type { MessageKey } from '@i18n/catalogue'
import type { WordActiveStates, WordFrameCommands } from '@shared/frames/word'
import { t } from '@window/services/i18n'
import type { FrameState } from '../frame/useEditorFrame'

export type FormatDialog = 'color' | 'highlight' | 'table' | 'image' | 'link'

interface CommandDefinition {
  icon: string
  /**
   * A function, so that the text is looked up when it is shown and not once when the table is
   * built.
   */
  label: () => string
  run: (frame: WordFrameCommands, ask: (dialog: FormatDialog) => void) => void
  /** Only for commands that switch something on and off. */
  active?: (active: WordActiveStates) => boolean
  enabled?: (state: FrameState) => boolean
}

type Extras = Pick<CommandDefinition, 'active' | 'enabled'>

function command(icon: string, key: MessageKey, run: CommandDefinition['run'], extras?: Extras) {
  return { icon: `mdi-${icon}`, label: () => t(key), run, ...extras }
}

const insertion = (icon: string, what: MessageKey, run: CommandDefinition['run']) => ({
  ...command(icon, what, run),
  // Has to follow the spread, which brings a label of its own: the bare name would otherwise win
  // over the phrase built around it.
  label: () => t('insert.insert_n', { what: t(what) }),
})

const toggles = (key: string) => (frame: WordFrameCommands) => {
  frame.toggle(key)
  // The command itself waits for the next picture.
  frame.requestFocus()
}
/**
 * Ignores the frame, so the text stays as it is until the dialog has been dealt with.
 */
const asks =
  (dialog: FormatDialog): CommandDefinition['run'] =>
  (_, ask) =>
    ask(dialog)

const heading = (level: 1 | 2 | 3) =>
  command(`format-header-${level}`, `paragraphStyle.header${level}`, toggles(`h${level}`), {
    // With the caret in a heading of level 2, only `header2` is on; at level 5 none of the three
    // is.
    active: (active) => active.heading.level === level,
  })

/** The ids are also the choices that the context menu sends back. */
const COMMANDS = {
  undo: command('undo', 'history.undo', (frame) => frame.history('undo'), {
    enabled: ({ history }) => history.canUndo,
  }),
  redo: command('redo', 'history.redo', (frame) => frame.history('redo'), {
    enabled: ({ history }) => history.canRedo,
  }),

  body: command('format-paragraph', 'paragraphStyle.body', toggles('p'), {
    // Lists and tables do not rule it out, so it can be on together with a list command.
    active: (active) => !active.heading.active && !active.blockquote,
  }),
  header1: heading(1),
  header2: heading(2),
  header3: heading(3),
  blockquote: command('format-quote-open', 'paragraphStyle.blockquote', toggles('blockquote'), {
    active: (active) => active.blockquote,
  }),

  bold: command('format-bold', 'textStyle.bold', toggles('b'), { active: (active) => active.bold }),
  italic: command('format-italic', 'textStyle.italic', toggles('i'), {
    active: (active) => active.italic,
  }),
  underline: command('format-underline', 'textStyle.underline', toggles('u'), {
    active: (active) => active.underline,
  }),
  strikethrough: command(
    'format-strikethrough-variant',
    'textStyle.strikethrough',
    toggles('strike'),
    {
      active: (active) => active.strike,
    },
  ),
  textColor: command('palette-outline', 'colorStyle.fontColor', asks('color'), {
    active: (active) => active.color !== '',
  }),
  highlight: command('marker', 'colorStyle.fontHighlight', asks('highlight'), {
    active: (active) => active.highlight,
  }),

  unorderedList: command('format-list-bulleted', 'paragraphStyle.unorderedList', toggles('ul'), {
    active: (active) => active.bulletList,
  }),
  orderedList: command('format-list-numbered', 'paragraphStyle.orderedList', toggles('ol'), {
    active: (active) => active.orderedList,
  }),
  taskList: command('format-list-checks', 'paragraphStyle.taskList', toggles('task'), {
    active: (active) => active.taskList,
  }),
  outdent: command('format-indent-decrease', 'paragraphStyle.outdent', (frame) => frame.lift(), {
    enabled: ({ liftSink }) => liftSink.canLift,
  }),
  indent: command('format-indent-increase', 'paragraphStyle.indent', (frame) => frame.sink(), {
    enabled: ({ liftSink }) => liftSink.canSink,
  }),

  addLink: insertion('link-variant', 'insert.link', (frame, ask) => {
    // At once, or the next keys would replace the chosen words.
    ask('link')
    // The frame answers with an "open" request that carries the link at the caret.
    frame.sendOpenLinkDialog()
  }),
  addImage: insertion('image-outline', 'insert.imageFromUrl', asks('image')),
  addTable: insertion('table', 'insert.table', asks('table')),
  addDivider: insertion('minus', 'insert.divider', (frame) => frame.insert('hr')),
} satisfies Record<string, CommandDefinition>

/**
 * Taken from the table itself: `satisfies` checks the entries without widening their keys to
 * `string`, so a new entry becomes a valid id at once.
 */
export type EditorCommand = keyof typeof COMMANDS

export const editorCommands: Record<EditorCommand, CommandDefinition> = COMMANDS

export function isEditorCommand(id: string): id is EditorCommand {
  // Own keys only: with `in`, an id such as "toString" would be found on the prototype and pass
  // for a command.
  return Object.hasOwn(COMMANDS, id)
}

const HEADING_LEVELS = [1, 2, 3, 4, 5, 6] as const

/** The name of the paragraph style at the caret. */
export function paragraphStyleName(active: WordActiveStates): string {
  // Searching the tuple gives `level` a literal type, from which the message key below can be
  // formed. A level outside 1 to 6 finds nothing and falls through to the other styles.
  const level = HEADING_LEVELS.find((candidate) => candidate === active.heading.level)
  if (level) return t(`paragraphDisplayStyle.isHeading${level}`)
  // The first match wins, so the order matters where styles are nested: a list within a quote is
  // named as the quote, and a table only if none of the others applies.
  if (active.blockquote) return t('paragraphDisplayStyle.isBlockquote')
  if (active.taskList) return t('paragraphDisplayStyle.isTask')
  if (active.orderedList) return t('paragraphDisplayStyle.isOL')
  if (active.bulletList) return t('paragraphDisplayStyle.isUL')
  return t(active.table ? 'paragraphDisplayStyle.isTable' : 'paragraphDisplayStyle.body')
}
