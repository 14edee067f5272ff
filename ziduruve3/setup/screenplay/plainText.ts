import { Extension } from '@tiptap/core'
import { DOMParser as SchemaParser, DOMSerializer, Fragment, Slice } from '@tiptap/pm/model'
import type { Node, ResolvedPos, Schema } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { Converter } from '../../formats/screenplay/converter'
import { FountainFormatter } from '../../formats/screenplay/fountain/formatter'
import { FountainParser } from '../../formats/screenplay/fountain/parser'
import { withPlainBlanks } from '../../formats/screenplay/html/reading'
import { leaveSpeech } from './speech'

/** Half a speech, without its cue, is lines of action. */
function wholeBlocks(schema: Schema, node: Node): Node[] {
  if (node.isTextblock || node.type.contentMatch.matchFragment(node.content)) return [node]
  return node.children.map((line) => schema.node('paragraph', null, line.content))
}

function writeScript(schema: Schema, content: Fragment): string {
  const container = document.createElement('div')
  const blocks = content.content.flatMap((node) => wholeBlocks(schema, node))
  const serializer = DOMSerializer.fromSchema(schema)
  for (const block of blocks) container.append(serializer.serializeNode(block))
  return new FountainFormatter().format(container.innerHTML)
}

function readFountain(schema: Schema, text: string): Fragment {
  const root = new FountainParser().parseBody(text)
  const html = withPlainBlanks(new Converter().convert(root, 'edit'))
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html')
  return SchemaParser.fromSchema(schema).parse(body, { preserveWhitespace: true }).content
}

function readScript(schema: Schema, text: string): Slice {
  const content = readFountain(schema, text.replace(/\r\n?/g, '\n'))
  const isOpen = (node: Node | null) => Number(node?.type.name === 'paragraph')
  return new Slice(content, isOpen(content.firstChild), isOpen(content.lastChild))
}

/** Whatever the lines look like, they go on from the one that holds the caret. */
function readLines(schema: Schema, text: string, { parent }: ResolvedPos): Slice {
  const kind = parent.type.name === 'dialogue' ? 'dialogue' : 'paragraph'
  const lines = text.split(/[\r\n]+/).map((line) => {
    const action = readFountain(schema, `!${line}`).firstChild
    return schema.node(kind, null, action?.content)
  })
  return new Slice(Fragment.from(lines), 1, 1)
}

/** An empty line with words after it ends a speech. */
const BEYOND_SPEECH = /\n\r?\n\s*\S/

/** As plain text, a script is Fountain: so it is copied out, and so it is pasted between elements. */
export const plainText = Extension.create({
  name: 'plainText',

  addProseMirrorPlugins() {
    const { schema } = this.editor
    /** The core would open the first and the last element, whose text then became action. */
    let script: Slice | null = null
    const clipboardTextSerializer = ({ content }: Slice) =>
      content.childCount > 1
        ? writeScript(schema, content)
        : content.textBetween(0, content.size, '\n')
    const clipboardTextParser = (text: string, $context: ResolvedPos) => {
      const isBetweenActions = $context.depth === 1 && $context.parent.type.name === 'paragraph'
      script = isBetweenActions && /[\r\n]/.test(text) ? readScript(schema, text) : null
      return script ?? readLines(schema, text, $context)
    }
    const transformPasted = (slice: Slice) => {
      const pasted = script ?? slice
      script = null
      return pasted
    }
    /** Right below a speech, a script is pasted as if another Enter had left that speech. */
    const paste = ({ editable, state }: EditorView, { clipboardData }: ClipboardEvent) => {
      const text = clipboardData?.getData('text/plain') ?? ''
      const hasWords = (state.selection.$from.node(1)?.childCount ?? 0) > 2
      if (editable && hasWords && BEYOND_SPEECH.test(text))
        this.editor.commands.command(leaveSpeech)
    }
    return [
      new Plugin({
        props: {
          clipboardTextSerializer,
          clipboardTextParser,
          transformPasted,
          handleDOMEvents: { paste },
        },
      }),
    ]
  },
})
