import { wrappingInputRule } from '@tiptap/core'
import { Blockquote } from '@tiptap/extension-blockquote'
import { Image } from '@tiptap/extension-image'
import { TaskItem } from '@tiptap/extension-list'
import { componentView } from '../shared/componentView'
import { chosen } from '../base/chosenDefaults'
import { codeBlock as plainCodeBlock } from '../base/codeBlock'
import { textAttribute } from '../shared/attributes'
import { toggleQuotes } from './everyLine'
import CodeBlockView from './views/CodeBlockView.vue'
import ImageView from './views/ImageView.vue'

export const blockquote = chosen(Blockquote).extend({
  content: '(paragraph | blockquote)+',

  addCommands() {
    return {
      ...this.parent?.(),
      toggleBlockquote: () => toggleQuotes(this.type),
    }
  },
  addKeyboardShortcuts() {
    return {
      ...this.parent?.(),
      /** An empty line leaves the quotation between two others, too, where the core would only part it. */
      Enter: ({ editor }) => {
        const { $from, empty } = editor.state.selection
        const isQuoted = $from.depth > 1 && $from.node(-1).type === this.type
        const isEmptyLine = empty && $from.parent.content.size === 0
        return isQuoted && isEmptyLine && editor.commands.lift(this.name)
      },
    }
  },
  addInputRules() {
    return [wrappingInputRule({ find: /^>[^\S\n]$/, type: this.type })]
  },
})

export const taskItem = chosen(TaskItem)
  .extend({
    addNodeView() {
      const render = this.parent?.()
      if (!render) return null
      return (props) => {
        const view = render(props)
        // The box has its name as an attribute, too. As hidden text, which changes with the words, it would shift the
        // browser's place for what is composed, and be found beside them.
        ;(view.dom as HTMLElement).querySelector('label > span')?.remove()
        return view
      }
    },
  })
  .configure({ nested: true })

export const image = chosen(Image)
  .extend({
    addAttributes: () => ({
      src: textAttribute('src', null),
      alt: textAttribute('alt', null),
      title: textAttribute('title', null),
      style: textAttribute('style', null),
    }),
    addNodeView: () => componentView(ImageView),
  })
  .configure({ inline: true, allowBase64: true })

function metaOf(element: Element | null): string | null {
  return element?.getAttribute('data-meta') || element?.getAttribute('meta') || null
}

/** What is drawn while it is written is drawn for readers, too, who are told so by the meta text. */
function metaFor(language: string | null, meta: string | null): string | null {
  const isDrawn = language === 'mermaid' || language === 'markmap'
  if (!isDrawn || meta?.includes('renderAs')) return meta
  return `${meta ?? ''} renderAs=${language}`.trim()
}

export const codeBlock = plainCodeBlock.extend({
  addAttributes() {
    return {
      ...this.parent?.(),
      meta: {
        default: null,
        parseHTML: (pre) => metaOf(pre.firstElementChild) ?? metaOf(pre),
        renderHTML: ({ language, meta }) => ({ meta: metaFor(language, meta) }),
      },
    }
  },
  addNodeView: () => componentView(CodeBlockView),
})
