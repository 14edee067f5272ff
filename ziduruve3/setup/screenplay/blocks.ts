/*
 * Builds section headings, transitions, synopses and page breaks, which stand between the other
 * top-level elements of a script. A transition or synopsis comes about in two ways: a command
 * inserts a filled line and puts the caret at its end, or a typing rule converts the line that
 * holds the caret.
 */
import { textblockTypeInputRule, type Command, type SingleCommands } from '@tiptap/core'
import { Heading } from '@tiptap/extension-heading'
import type { ResolvedPos } from '@tiptap/pm/model'
import { chosen } from '../base/chosenDefaults'
import { pageBreak as basePageBreak } from '../shared/pageBreak'
import {
  createLine,
  insertBlock,
  isUnforcedTopLine,
  lineRule,
  moveCaret,
  placeBlock,
  plainLine,
} from './lines'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    transition: { insertTransition(text: string): ReturnType }
    synopsis: { insertSypnosis(text: string): ReturnType }
  }
}

/** Where a speech holds the line, the core would make no section of it, but end a song or a dual speech. */
const inOwnLine =
  (apply: (commands: SingleCommands) => boolean): Command =>
  ({ state, commands }) =>
    state.selection.$from.depth < 2 && apply(commands)

export const heading = chosen(Heading)
  .extend({
    marks: '',
    addCommands: () => ({
      setHeading: (section) => inOwnLine((commands) => commands.setNode('heading', section)),
      toggleHeading: (section) =>
        inOwnLine((commands) => commands.toggleNode('heading', 'paragraph', section)),
    }),
  })
  .configure({
    levels: [1, 2, 3],
    HTMLAttributes: { 'data-type': 'heading' },
  })

export const transition = plainLine('transition', 'transition').extend({
  defining: true,
  group: 'block',

  addCommands: () => ({
    insertTransition:
      (text) =>
      ({ tr, dispatch, commands }) => {
        const line = createLine(tr, 'transition', text)
        // `nodeSize` counts both boundaries of the line, so one less is the place after its last
        // character: "CUT TO:" put at 20 has size 9, and the caret goes to 28. Without `dispatch`
        // the command is only being tried out, and nothing may change.
        if (dispatch) moveCaret(tr, placeBlock(tr, line) + line.nodeSize - 1)
        return commands.focus()
      },
  }),

  addInputRules() {
    // What is already a transition may end in " TO:" or begin with "> " without being converted
    // again.
    const applies = ($start: ResolvedPos) =>
      isUnforcedTopLine($start) && $start.parent.type !== this.type
    return [
      lineRule(/^[\w -]* TO:$/, applies, ({ tr, from }) => tr.setBlockType(from, from, this.type)),
      lineRule(/^> $/, applies, ({ tr, from, to }) =>
        tr.delete(from, to).setBlockType(from, from, this.type),
      ),
      // "> THE END <" is centred. Up to its last character, it looks like a transition.
      lineRule(
        /^.*\S(\s*<)$/,
        ({ parent }) => parent.type === this.type,
        ({ tr, from, to, match }) => {
          const { paragraph } = tr.doc.type.schema.nodes
          // In "THE END <" the group is " <", so two characters go and "THE END" stays. The cut
          // lies behind `from`, which therefore still points into the line.
          tr.delete(to - match[1]!.length, to)
          tr.setBlockType(from, from, paragraph!, { textAlign: 'center' })
        },
      ),
    ]
  },
})

export const synopsis = plainLine('synopsis', 'synopsis').extend({
  defining: true,
  group: 'block',

  addCommands: () => ({
    insertSypnosis:
      (text) =>
      ({ tr, dispatch, commands }) => {
        // Empty text is refused here, while `insertTransition` makes an empty line of it.
        if (!text) return false
        const line = createLine(tr, 'synopsis', text)
        if (dispatch) moveCaret(tr, insertBlock(tr, line) + line.nodeSize - 1)
        return commands.focus()
      },
  }),

  addInputRules() {
    // The blank is required, so "===" stays free for the page break.
    return [textblockTypeInputRule({ find: /^=\s$/, type: this.type })]
  },
})

/**
 * If the text starts at 11, the break goes in at 10, above the emptied line. Only at depth 1 is
 * that a place between top-level elements.
 */
export const pageBreak = basePageBreak.extend({
  addInputRules() {
    return [
      lineRule(
        /^===$/,
        ({ depth }) => depth === 1,
        ({ tr, from, to }) => tr.delete(from, to).insert(from - 1, this.type.create()),
      ),
    ]
  },
})
