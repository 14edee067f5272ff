// The environments and commands whose content is edited in a box.
import type { Command, JSONContent } from '@tiptap/core'
import { Fragment } from '@tiptap/pm/model'
import { MOST_FRAGMENT_ARGUMENTS as maxArg } from '../../formats/latex/reader/signatures'
import { updateInnermost } from '../shared/attributes'
import { drawnBy } from '../shared/componentView'
import { behindItsKind } from './besideItsKind'
import { typedNode } from './typedNode'
import FragmentView from './views/FragmentView.vue'

/**
 * These declarations tell the type checker about the commands; the nodes below supply them under
 * the same names.
 */
declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    latexFragments: {
      setTextAlignEnv(): ReturnType
      toggleTextAlignEnv(): ReturnType
      insertFragment(name: string): ReturnType
      insertFigure(): ReturnType
      updateFragment(attributes: Record<string, string>): ReturnType
      insertCommandFragment(name: string, count: number): ReturnType
      updateCommandFragment(attributes: Record<string, string>): ReturnType
    }
  }
}

/**
 * The content block+ admits no empty box, so a new box or argument starts with one paragraph.
 */
const EMPTY_LINE = [{ type: 'paragraph' }]

const centred = (node: JSONContent) => ({
  type: 'paragraph',
  attrs: { textAlign: 'center' },
  content: [node],
})

/**
 * The label comes after the caption, since in LaTeX a reference takes the number that the caption
 * has set.
 */
const FIGURE = [
  centred({ type: 'image', attrs: { src: 'image path' } }),
  { type: 'figcaption', content: [{ type: 'text', text: 'Image caption ...' }] },
  centred({ type: 'label', attrs: { name: 'label', raw: 'fig:image_label' } }),
]

/** The arguments without which TeX would take the first letter of the text. */
const NEEDED_ARGUMENTS = new Map([
  ['letter', '{}'],
  ['block', '{}'],
  ['thebibliography', '{99}'],
  ['multicols', '{2}'],
  ...['minipage', 'column', 'subfigure'].map((name) => [name, '{\\linewidth}'] as const),
])

function insertBox(type: string, attrs: object, content: JSONContent[]): Command {
  return ({ commands, state, tr }) => {
    const box = { type, attrs, content }
    // The box is built as a real node first, because the place is chosen by what is to be
    // inserted. The test is for null, as 0 is a valid position too; on null the box goes in at the
    // selection.
    const at = behindItsKind(tr.selection.$from, Fragment.from(state.schema.nodeFromJSON(box)))
    return at === null ? commands.insertContent(box) : commands.insertContentAt(at, box)
  }
}

function box(name: string, defaultName: string, content: string) {
  const addNodeView = () => drawnBy(FragmentView)
  // Being isolating, a box keeps edits at its edge, such as a Backspace at the start, from joining
  // its content with the text outside. It can be dragged, but not selected as a node.
  const config = { content, selectable: false, draggable: true, isolating: true, addNodeView }
  return typedNode(name, { name: defaultName, attribute: '', joined: null }, config)
}

export const textAlignEnv = typedNode(
  'textAlignEnv',
  { 'data-text-align': null },
  { content: 'block+', defining: true },
).extend({
  addCommands: () => ({
    // Setting wraps the selected blocks even inside another such wrapper, while toggling lifts
    // them out of the one they are in.
    setTextAlignEnv:
      () =>
      ({ commands }) =>
        commands.wrapIn('textAlignEnv'),
    toggleTextAlignEnv:
      () =>
      ({ commands }) =>
        commands.toggleWrap('textAlignEnv'),
  }),
})

export const fragment = box('fragment', 'letter', 'block+').extend({
  addCommands: () => ({
    // A name without a needed argument gets an empty string: multicols is inserted with {2},
    // figure through this command with nothing.
    insertFragment: (name) =>
      insertBox('fragment', { name, attribute: NEEDED_ARGUMENTS.get(name) ?? '' }, EMPTY_LINE),
    insertFigure: () => insertBox('fragment', { name: 'figure', attribute: '[h]' }, FIGURE),
    updateFragment: (attributes) => updateInnermost('fragment', attributes),
  }),
})

/**
 * The lower bound of 0 lets a command without arguments stand as a valid node.
 */
export const commandFragment = box(
  'commandFragment',
  'command',
  `commandFragmentArg{0,${maxArg}}`,
).extend({
  addCommands: () => ({
    insertCommandFragment(name, count) {
      const argument = () => ({ type: 'commandFragmentArg', content: EMPTY_LINE })
      // The count is cut to what the content expression admits, since a node with more arguments
      // would not fit the schema. A count of 0 gives a command with no argument boxes.
      const boxes = Array.from({ length: Math.min(count, maxArg) }, argument)
      return insertBox('commandFragment', { name }, boxes)
    },
    updateCommandFragment: (attributes) => updateInnermost('commandFragment', attributes),
  }),
})

/** In no group, since outside its command it could not be written. */
export const commandFragmentArg = typedNode(
  'commandFragmentArg',
  {},
  { group: '', content: 'block+', isolating: true },
)
