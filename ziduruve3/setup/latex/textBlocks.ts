/*
 * Defines the text blocks of a LaTeX document: paragraphs, numbered headings, chapters, parts,
 * captions and verbatim text, with the alignment of paragraphs and sections. The minor headings
 * are no nodes of their own but paragraphs whose `data-type` names them, so toggling one only
 * rewrites that attribute. Some key handlers step in before the core splits or joins blocks: they
 * return true to end the matter and false to let the key go on to the next handler.
 */
import { type Command, type KeyboardShortcutCommand, mergeAttributes, Node } from '@tiptap/core'
import { Heading } from '@tiptap/extension-heading'
import { Paragraph } from '@tiptap/extension-paragraph'
import { TextAlign } from '@tiptap/extension-text-align'
import { chosen } from '../base/chosenDefaults'
import { codeBlock } from '../base/codeBlock'
import { textAttributes, typedNode } from './typedNode'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    latexTextBlocks: {
      toggleLatexParagraph(): ReturnType
      toggleLatexSubparagraph(): ReturnType
      toggleNumbered(): ReturnType
      setChapter(): ReturnType
      toggleChapter(): ReturnType
      setPart(): ReturnType
      togglePart(): ReturnType
    }
  }
}

/** Where the source has no place for an alignment. */
const UNALIGNED = ['listItem', 'commandFragmentArg', 'tableCell']

/** The core's `setNode` would lift a block that needs no change out of its list or box. */
function setParagraphType(type: string | null): Command {
  return ({ tr, editor }) => {
    const paragraphType = editor.schema.nodes.paragraph!
    for (const { $from, $to } of tr.selection.ranges) {
      // The old attributes are carried over, so a change of type keeps what else the paragraph
      // has, such as its alignment.
      tr.setBlockType($from.pos, $to.pos, paragraphType, ({ attrs }) => ({
        ...attrs,
        'data-type': type,
      }))
    }
    return true
  }
}

function toggleParagraphType(type: string): Command {
  return (props) =>
    setParagraphType(props.editor.isActive('paragraph', { 'data-type': type }) ? null : type)(props)
}

/** Those of a script say what its lines are. */
function paragraphType(element: HTMLElement): string | null {
  const type = element.getAttribute('data-type')
  // Any other value is dropped: `latex-paragraph` is kept, while `action` gives a plain paragraph.
  return type?.startsWith('latex-') ? type : null
}

const OF_THE_FIRST_PART = ['attribute', 'data-type']

/** The core would give both parts of a divided heading its short title, or make headings of both. */
const divideTitle: KeyboardShortcutCommand = ({ editor }) => {
  const { $from, empty } = editor.state.selection
  const { type, attrs, content } = $from.parent
  const isWithin = $from.parentOffset > 0 && $from.parentOffset < content.size
  // At either end of the title, or with nothing to keep from the second part, the usual Enter does
  // the work.
  if (!empty || !isWithin || !OF_THE_FIRST_PART.some((name) => attrs[name])) return false
  // After the split the caret is in the second part, so only that one is reset. A title divided as
  // "Intro" and "duction" keeps its short title on "Intro".
  return editor.chain().splitBlock().resetAttributes(type, OF_THE_FIRST_PART).run()
}

export const paragraph = chosen(Paragraph).extend({
  addAttributes: () => ({
    'data-type': { default: null, parseHTML: paragraphType, keepOnSplit: false },
  }),
  addCommands: () => ({
    setParagraph: () => setParagraphType(null),
    toggleLatexParagraph: () => toggleParagraphType('latex-paragraph'),
    toggleLatexSubparagraph: () => toggleParagraphType('latex-subparagraph'),
  }),
  addKeyboardShortcuts() {
    // Shortcuts hold for the whole editor, not just for this node, so this Enter divides section
    // headings too.
    return { ...this.parent?.(), Enter: divideTitle }
  },
})

export const section = chosen(Heading)
  .extend({
    name: 'section',

    addAttributes() {
      return { ...this.parent?.(), ...textAttributes({ numbered: 'true' }) }
    },
    parseHTML() {
      const { levels } = this.options
      // The `data-type` is required, so a bare `h1` is not read as a section by these rules.
      return levels.map((level) => ({ tag: `h${level}[data-type="section"]`, attrs: { level } }))
    },
    addCommands() {
      return {
        ...this.parent?.(),
        toggleNumbered:
          () =>
          ({ editor, commands }) => {
            // The attribute is text, not a boolean. Only 'false' becomes 'true'; anything else, a
            // missing value included, becomes 'false'.
            const numbered = String(editor.getAttributes('section').numbered === 'false')
            return commands.updateAttributes('section', { numbered })
          },
      }
    },
  })
  .configure({ levels: [1, 2, 3], HTMLAttributes: { 'data-type': 'section' } })

/**
 * `defining` lets the block survive when all of its content is replaced by pasted text.
 */
const division = (name: string) =>
  typedNode(name, { numbered: 'true' }, { content: 'inline*', defining: true })
const setBlock =
  (name: string): Command =>
  ({ commands }) =>
    commands.setNode(name)
const toggleBlock =
  (name: string): Command =>
  ({ commands }) =>
    commands.toggleNode(name, 'paragraph')

export const chapter = division('chapter').extend({
  addCommands: () => ({
    setChapter: () => setBlock('chapter'),
    toggleChapter: () => toggleBlock('chapter'),
  }),
})

export const part = division('part').extend({
  addCommands: () => ({ setPart: () => setBlock('part'), togglePart: () => toggleBlock('part') }),
})

/** A line that is joined to a caption would lose what that cannot hold, such as the picture. */
function keepsApart(side: 'nodeBefore' | 'nodeAfter'): KeyboardShortcutCommand {
  return ({ editor }) => {
    const { $from, empty } = editor.state.selection
    const isBelow = side === 'nodeBefore'
    // Backspace joins blocks only from the very start of one, and Delete only from the very end;
    // elsewhere they delete within the text.
    const edge = isBelow ? 0 : $from.parent.content.size
    if (!empty || !$from.parent.isTextblock || $from.parentOffset !== edge) return false
    const beside = $from.doc.resolve(isBelow ? $from.before() : $from.after())[side]
    const [caption, line] = isBelow ? [beside, $from.parent] : [$from.parent, beside]
    const isJoined = caption?.type.name === 'figcaption' && line?.isTextblock
    // True swallows the key. With the caret at the start of a line that holds a picture, below a
    // caption, Backspace does nothing; an empty line fits any caption and may be joined.
    return Boolean(isJoined) && !caption!.type.validContent(line!.content)
  }
}

export const figcaption = Node.create({
  name: 'figcaption',
  group: 'block',
  content: '(text | inlineTex | command | label | citation | symbol | group)*',
  selectable: false,
  parseHTML: () => [{ tag: 'figcaption' }],
  renderHTML: ({ HTMLAttributes }) => ['figcaption', HTMLAttributes, 0],
  addKeyboardShortcuts: () => ({
    Backspace: keepsApart('nodeBefore'),
    Delete: keepsApart('nodeAfter'),
  }),
})

export const verbatim = codeBlock.extend({
  name: 'verbatim',
  // The parent's attributes are not spread in, so these replace those of `codeBlock`.
  addAttributes: () => textAttributes({ starred: 'false' }),
  renderHTML: ({ HTMLAttributes }) => [
    'pre',
    mergeAttributes({ 'data-type': 'verbatim' }, HTMLAttributes),
    ['code', 0],
  ],
})

const ALIGNED = ['paragraph', 'section']

export const textAlign = chosen(TextAlign)
  .extend({
    addCommands: () => ({
      setTextAlign:
        (alignment: string): Command =>
        ({ editor, commands }) => {
          if (!TextAlign.options.alignments.includes(alignment)) return false
          if (UNALIGNED.some((type) => editor.isActive(type))) return false
          // `map` runs the update for both types before `some` looks at the results. With `some`
          // alone, a success on paragraphs would leave the sections in the same selection
          // unaligned.
          return ALIGNED.map((type) =>
            commands.updateAttributes(type, { textAlign: alignment }),
          ).some(Boolean)
        },
      unsetTextAlign:
        (): Command =>
        ({ commands }) =>
          ALIGNED.map((type) => commands.resetAttributes(type, 'textAlign')).some(Boolean),
    }),
    // Takes away the shortcuts that the library's extension would bring.
    addKeyboardShortcuts: () => ({}),
  })
  .configure({ types: ALIGNED, defaultAlignment: '' })
