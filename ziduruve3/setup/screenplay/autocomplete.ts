import { Extension, type ChainedCommands, type Editor, type Range } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { PluginKey } from '@tiptap/pm/state'
import { findSuggestionMatch, Suggestion } from '@tiptap/suggestion'
import { suggestionPopup } from '../shared/suggestionPopup'

const MOST_CANDIDATES = 5

/** While candidates are on offer, the typing rules for cues and scene headings hold back. */
export function isPopupOpen(): boolean {
  return document.querySelector('[data-type="suggestion-popup"]:not([count="0"])') !== null
}

/** The first line of every top-level element of that kind. */
function firstLines(doc: Node, kind: string): Node[] {
  return doc.children.filter((block) => block.type.name === kind).map((block) => block.child(0))
}

const characterNames = (doc: Node): string[] =>
  firstLines(doc, 'characterDialogueBlock').map((cue) => cue.attrs.name)

const sceneTitles = (doc: Node) => firstLines(doc, 'sceneHeading').map((title) => title.textContent)

function bestMatches(texts: string[], query: string): string[] {
  return [...new Set(texts)]
    .filter((text) => text !== '' && text.toUpperCase().startsWith(query.toUpperCase()))
    .sort()
    .slice(0, MOST_CANDIDATES)
}

interface Completion {
  name: string
  /** A trigger that is a letter is the first letter of the query. */
  triggers: string[]
  standsAt($trigger: ResolvedPos): boolean
  known(doc: Node): string[]
  /** Runs after the trigger and the query have been removed. */
  choose(chain: ChainedCommands, choice: string): ChainedCommands
}

const startsParagraph = ({ depth, parent, parentOffset }: ResolvedPos) =>
  depth === 1 && parentOffset === 0 && parent.type.name === 'paragraph'

const COMPLETIONS: Completion[] = [
  {
    name: 'nameAutoCompleteSuggestion',
    triggers: ['@'],
    standsAt: startsParagraph,
    known: characterNames,
    choose: (chain, name) => chain.insertCharacterDialogueBlock(name, '', false),
  },
  {
    name: 'nameAutoCompleteSuggestion2',
    triggers: ['@'],
    standsAt: ({ parent, parentOffset }) =>
      parentOffset > 0 && ['paragraph', 'forcedParagraph'].includes(parent.type.name),
    known: characterNames,
    choose: (chain, name) =>
      chain.command(({ tr }) => {
        const { pos, nodeAfter } = tr.selection.$from
        tr.insertText(`${name} `, pos, nodeAfter?.text?.startsWith(' ') ? pos + 1 : pos)
        return true
      }),
  },
  {
    name: 'sceneAutoCompleteSuggestion',
    triggers: ['.', 'I', 'E'],
    standsAt: startsParagraph,
    known: sceneTitles,
    choose: (chain, title) => chain.insertSceneHeadingText(title),
  },
]

function findTrigger({ triggers, standsAt }: Completion): typeof findSuggestionMatch {
  return (config) => {
    for (const char of triggers) {
      const match = findSuggestionMatch({ ...config, char })
      if (!match || !standsAt(config.$position.doc.resolve(match.range.from))) continue
      return /\w/.test(char) ? { ...match, query: match.text } : match
    }
    return null
  }
}

function suggest(editor: Editor, completion: Completion) {
  const accept = (range: Range, choice: string) =>
    completion.choose(editor.chain().focus().deleteRange(range), choice).run()
  return Suggestion<string, { id: string }>({
    ...suggestionPopup,
    editor,
    pluginKey: new PluginKey(completion.name),
    findSuggestionMatch: findTrigger(completion),
    allow: ({ state }) => completion.known(state.doc).length > 0,
    items: ({ query }) => bestMatches(completion.known(editor.state.doc), query),
    command: ({ range, props }) => accept(range, props.id),
  })
}

/** Completes character names and scene headings from those already in the document. */
export const autocomplete = Extension.create({
  name: 'autocomplete',
  // An open list gets Enter and the arrow keys before any line does.
  priority: 2000,

  addProseMirrorPlugins() {
    return COMPLETIONS.map((completion) => suggest(this.editor, completion))
  },
})
