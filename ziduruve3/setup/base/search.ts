/*
 * Finds a term in the document, marks the results and replaces them. The plugin state holds the
 * query, the results, the active index and the decorations; commands change it only through
 * metadata on the transaction, which the plugin merges into the previous state before it searches
 * again. The replacement text lives in the extension's storage instead and has no part in
 * matching. After each transaction, the number of results is copied into a Vue ref that components
 * can watch.
 */
import { type Command, Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import type { Mark, Node, ResolvedPos } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { shallowRef, type ShallowRef } from 'vue'
import { findResults, type SearchQuery, type SearchResult } from './searchResults'

interface SearchStorage {
  count: ShallowRef<number>
  replaceTerm: string
  /** What a mode makes of text that comes without keys. */
  typeset(text: string, $place: ResolvedPos): string
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    search: {
      setSearchTerm(term: string, caseSensitive: boolean, matchWholeWord: boolean): ReturnType
      setReplaceTerm(replacement: string): ReturnType
      replace(): ReturnType
      replaceAll(): ReturnType
      findNext(): ReturnType
      findPrev(): ReturnType
    }
  }
  interface Storage {
    search: SearchStorage
  }
}

interface SearchState {
  query: SearchQuery
  results: SearchResult[]
  activeIndex: number
  marks: DecorationSet
}

type SearchChange = Partial<Pick<SearchState, 'query' | 'activeIndex'>>

export const searchResultClass = 'search-result'

const searchKey = new PluginKey<SearchState>('search')

const NO_SEARCH: SearchState = {
  query: { searchTerm: '', caseSensitive: false, matchWholeWord: false },
  results: [],
  activeIndex: 0,
  marks: DecorationSet.empty,
}

export function searchState(state: EditorState): SearchState {
  return searchKey.getState(state) ?? NO_SEARCH
}

/**
 * Builds the whole state anew from the document. An index past the end falls back to 0. When the
 * middle one of three results is replaced by text that does not match, index 1 of the remaining
 * two is the former third; after the last one, index 2 no longer exists and the first becomes
 * active.
 */
function recompute(doc: Node, query: SearchQuery, wantedIndex: number): SearchState {
  const results = findResults(doc, query)
  const activeIndex = wantedIndex < results.length ? wantedIndex : 0
  const marks = results.map(({ from, to, term }, index) =>
    Decoration.inline(from, to, {
      class: index === activeIndex ? `${searchResultClass} active` : searchResultClass,
      'data-term': term,
    }),
  )
  return { query, results, activeIndex, marks: DecorationSet.create(doc, marks) }
}

/**
 * Keeps those marks of the first character that every text node in the range carries too. Where a
 * result is half bold italic and half just bold, its replacement is bold.
 */
function marksCovering(doc: Node, { from, to }: SearchResult): readonly Mark[] {
  let marks = doc.nodeAt(from)?.marks ?? []
  doc.nodesBetween(from, to, (node) => {
    if (node.isText) marks = marks.filter((mark) => mark.isInSet(node.marks))
  })
  return marks
}

/** One undo step. It works from the end, so that no replacement moves a later one. */
function replaceResults(
  tr: Transaction,
  results: SearchResult[],
  { replaceTerm, typeset }: SearchStorage,
): void {
  // Without this, the history could join the replacement with typing done just before, and one
  // undo would take back both.
  closeHistory(tr)
  for (const result of results.toReversed()) {
    const text = typeset(replaceTerm, tr.doc.resolve(result.from))
    // A schema refuses empty text nodes, so an empty replacement inserts nothing and the result is
    // just deleted.
    const content = text ? tr.doc.type.schema.text(text, marksCovering(tr.before, result)) : []
    tr.replaceWith(result.from, result.to, content)
  }
}

function moveActive(step: 1 | -1): Command {
  return ({ state, tr }) => {
    const { results, activeIndex } = searchState(state)
    if (results.length === 0) return false
    // Adding the length keeps the remainder from going negative: from index 0 of 3, a step back
    // gives (0 - 1 + 3) % 3 = 2.
    tr.setMeta(searchKey, { activeIndex: (activeIndex + step + results.length) % results.length })
    return true
  }
}

export const search = Extension.create<object, SearchStorage>({
  name: 'search',

  addStorage: () => ({ count: shallowRef(0), replaceTerm: '', typeset: (text) => text }),

  onTransaction() {
    this.storage.count.value = searchState(this.editor.state).results.length
  },

  addCommands() {
    return {
      setSearchTerm:
        (searchTerm, caseSensitive, matchWholeWord) =>
        ({ tr }) => {
          const query = { searchTerm, caseSensitive, matchWholeWord }
          tr.setMeta(searchKey, { query, activeIndex: 0 })
          return true
        },
      setReplaceTerm: (replacement) => () => {
        this.storage.replaceTerm = replacement
        return true
      },
      replace:
        () =>
        ({ state, tr }) => {
          const { results, activeIndex } = searchState(state)
          const result = results[activeIndex]
          if (!result) return false
          replaceResults(tr, [result], this.storage)
          tr.setSelection(TextSelection.create(tr.doc, result.from)).scrollIntoView()
          return true
        },
      replaceAll:
        () =>
        ({ state, tr }) => {
          replaceResults(tr, searchState(state).results, this.storage)
          return tr.docChanged
        },
      findNext: () => moveActive(1),
      findPrev: () => moveActive(-1),
    }
  },

  addProseMirrorPlugins: () => [
    new Plugin<SearchState>({
      key: searchKey,
      state: {
        init: () => NO_SEARCH,
        apply(tr, previous) {
          const change: SearchChange | undefined = tr.getMeta(searchKey)
          // Transactions that neither carry a change nor alter the document under a search term
          // keep the same state object, so moving the caret costs no new search.
          if (!change && !(tr.docChanged && previous.query.searchTerm)) return previous
          const { query, activeIndex } = { ...previous, ...change }
          return recompute(tr.doc, query, activeIndex)
        },
      },
      props: { decorations: (state) => searchState(state).marks },
    }),
  ],
})
