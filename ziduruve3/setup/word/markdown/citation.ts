/*
 * Defines a citation as an inline atom whose name holds one or more ids, and the suggestions that
 * open behind an "@". The ids on offer come from the front matter store, and there are none where
 * the editor has no such storage. A chosen id goes through `cite`, which extends a citation beside
 * the caret or else inserts one; each of these ways normalizes the name before it is set.
 */
import { type Command, Node } from '@tiptap/core'
import { PluginKey } from '@tiptap/pm/state'
import { Suggestion } from '@tiptap/suggestion'
import { componentView } from '../../shared/componentView'
import { textAttribute } from '../../shared/attributes'
import { suggestionPopup } from '../../shared/suggestionPopup'
import CitationView from '../views/CitationView.vue'
import { normalizeCitationName, suggestedIds } from './citationName'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    citation: {
      insertCitation(name: string, wrapped?: boolean): ReturnType
      updateCitation(name: string, wrapped: boolean): ReturnType
    }
  }
}

/** An id chosen right beside a citation joins it. */
function cite(id: string): Command {
  return ({ tr, commands }) => {
    // An attribute is set at the position before its node. An atom takes up one position, so the
    // citation that ends at the caret is at `pos - 1`, and the one that begins there at `pos`.
    const { pos, nodeBefore, nodeAfter } = tr.selection.$from
    const rename = (at: number, name: string) =>
      tr.setNodeAttribute(at, 'name', normalizeCitationName(name))

    if (nodeBefore?.type.name === 'citation') rename(pos - 1, `${nodeBefore.attrs.name};@${id}`)
    else if (nodeAfter?.type.name === 'citation') rename(pos, `@${id};${nodeAfter.attrs.name}`)
    else return commands.insertCitation(`@${id}`, true)
    return true
  }
}

export const citation = Node.create({
  name: 'citation',
  group: 'inline',
  inline: true,
  atom: true,

  addAttributes: () => ({
    name: textAttribute('name'),
    wrapped: { default: false, parseHTML: (span) => span.getAttribute('wrapped') === 'true' },
  }),
  parseHTML: () => [{ tag: 'span[data-type="citation"]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', { 'data-type': 'citation', ...HTMLAttributes }],
  addNodeView: () => componentView(CitationView),

  addCommands: () => ({
    insertCitation:
      (name, wrapped = false) =>
      ({ commands }) =>
        commands.insertContent({
          type: 'citation',
          attrs: { name: normalizeCitationName(name), wrapped },
        }),
    updateCitation:
      (name, wrapped) =>
      ({ commands }) =>
        commands.updateAttributes('citation', { name: normalizeCitationName(name), wrapped }),
  }),

  addProseMirrorPlugins() {
    return [
      Suggestion<string, { id: string }>({
        ...suggestionPopup,
        editor: this.editor,
        pluginKey: new PluginKey('citeAutoCompleteSuggestion'),
        char: '@',
        // Asks for the direct parent: a paragraph in a list item will do, a heading or a block of
        // code will not.
        allow: ({ state, range }) => state.doc.resolve(range.from).parent.type.name === 'paragraph',
        items: ({ editor, query }) =>
          suggestedIds(editor.storage.yamlStorage?.getBibIds() ?? [], query),
        // The typed "@" and query must go first, since `cite` looks at what is right beside the
        // caret. The chain does it all in one transaction.
        command: ({ editor, range, props }) =>
          editor.chain().focus().deleteRange(range).command(cite(props.id)).run(),
      }),
    ]
  },
})
