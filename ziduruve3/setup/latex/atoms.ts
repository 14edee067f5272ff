// The nodes without editable content: each carries a piece of source and shows as a chip.
import { Extension, InputRule } from '@tiptap/core'
import type { Component } from 'vue'
import { blockTex as plainBlockTex } from '../shared/blockTex'
import { drawnBy } from '../shared/componentView'
import { insertBlock } from '../shared/insertBlock'
import { insertNode, textAttributes, typedNode } from './typedNode'
import BlockTexView from './views/BlockTexView.vue'
import ChipView from './views/ChipView.vue'
import MarkerView from './views/MarkerView.vue'
import SymbolView from './views/SymbolView.vue'

/**
 * Types only: this merges into Tiptap's own command map so that chains accept these names. The
 * commands themselves come from atomCommands below, and the two must change together.
 */
declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    latexAtoms: {
      insertMakeTitle(): ReturnType
      insertTableOfContents(): ReturnType
      insertCommand(name: string): ReturnType
      insertEnvironment(name: string): ReturnType
      insertLabel(name: string, raw: string): ReturnType
      insertSymbol(symbol: string): ReturnType
      insertVskip(sizing: string, unit: string): ReturnType
      insertGroup(group: string): ReturnType
      insertDef(token: string, raw: string): ReturnType
      insertLatexCitation(name: string, id: string, prefix: string, suffix: string): ReturnType
      insertLstlisting(content: string, language: string): ReturnType
      insertMinted(content: string, language: string): ReturnType
    }
  }
}

/**
 * Attributes are all strings, and since the node is an atom, they hold its whole content. The
 * inline flag has to agree with how the node is inserted: inline ones go through insertNode,
 * blocks through insertBlock.
 */
function atom(name: string, defaults: Record<string, string>, view: Component, inline: boolean) {
  const addNodeView = () => drawnBy(view)
  return typedNode(name, defaults, { atom: true, inline, addNodeView })
}

const chip = (name: string, defaults: Record<string, string>) =>
  atom(name, defaults, ChipView, true)
/**
 * Unlike the other chips, this is a block. Its code sits in the content attribute, which linesIn
 * in wholeLines reads by that name and splits at line feeds, so renaming it would lose those lines
 * there.
 */
const listing = (name: string) =>
  atom(name, { language: 'text', attribute: '', content: '' }, ChipView, false)

const symbol = atom('symbol', { symbol: '' }, SymbolView, true).extend({
  addInputRules: () => [
    new InputRule({
      find: /\\(la)?tex\s$/i,
      // The range covers the closing space too, so "\latex " becomes the LaTeX symbol with no
      // space behind it. In "\TeX " the group matches nothing, which gives TeX. The chain needs
      // insertSymbol from atomCommands.
      handler({ state, range, match: [, prefix], chain }) {
        // Null tells the core that the rule did nothing, so the typed text stays.
        if (!state.selection.empty) return null
        chain()
          .deleteRange(range)
          .insertSymbol(prefix ? 'LaTeX' : 'TeX')
          .run()
      },
    }),
  ],
})

const blockTex = plainBlockTex.extend({
  // This replaces the attributes of the plain node rather than adding to them, so tex has to be
  // listed again. Note that numbered is the string "false", which is truthy: compare it, don't
  // test it.
  addAttributes: () => textAttributes({ tex: '', rawlabel: '', numbered: 'false' }),
  addNodeView: () => drawnBy(BlockTexView),
})

const atomCommands = Extension.create({
  name: 'atomCommands',

  addCommands: () => ({
    insertMakeTitle: () => insertBlock({ type: 'makeTitle' }),
    insertTableOfContents: () => insertBlock({ type: 'tableOfContents' }),
    insertCommand: (name) => insertNode('command', { command: `\\${name}{}` }),
    // For "center" this gives \begin{center}, an empty line and \end{center}, all in one attribute
    // of an inline node.
    insertEnvironment: (name) =>
      insertNode('environment', { environment: `\\begin{${name}}\n\n\\end{${name}}` }),
    insertLabel: (name, raw) => insertNode('label', { name, raw }),
    insertSymbol: (name) => insertNode('symbol', { symbol: name }),
    // No name is passed, so the one in the node's defaults applies.
    insertVskip: (sizing, unit) => insertNode('vskip', { sizing, unit }),
    insertGroup: (group) => insertNode('group', { group }),
    insertDef: (token, raw) => insertNode('def', { token, raw }),
    insertLatexCitation: (name, id, prefix, suffix) =>
      insertNode('citation', { name, id, prefix, suffix }),
    insertLstlisting: (content, language) =>
      insertBlock({ type: 'lstlisting', attrs: { content, language } }),
    insertMinted: (content, language) =>
      insertBlock({ type: 'minted', attrs: { content, language } }),
  }),
})

/**
 * Each node type that atomCommands inserts by name must be registered here under the same name.
 */
export const atoms = [
  blockTex,
  atom('makeTitle', {}, MarkerView, false),
  atom('tableOfContents', {}, MarkerView, false),
  listing('lstlisting'),
  listing('minted'),
  chip('command', { command: '' }),
  chip('environment', { environment: '' }),
  chip('label', { raw: '', name: 'label' }),
  chip('vskip', { name: 'vskip', sizing: '', unit: 'pt' }),
  chip('group', { group: '' }),
  chip('def', { token: '', raw: '' }),
  chip('citation', { name: 'cite', id: '', prefix: '', suffix: '' }),
  symbol,
  atomCommands,
]
