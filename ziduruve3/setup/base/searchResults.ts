/*
 * Finds the matches of a query, whose term is read as a regular expression, as ranges of document
 * positions. No match crosses from one block into the next or over an inline node, and an empty or
 * invalid term finds nothing.
 */
import type { Node } from '@tiptap/pm/model'

export interface SearchQuery {
  searchTerm: string
  caseSensitive: boolean
  matchWholeWord: boolean
}

export interface SearchResult {
  from: number
  to: number
  term: string
}

/** Text that only changes of formatting divide; any other node ends a run. */
export function textRuns(doc: Node): { start: number; text: string }[] {
  const runs: { start: number; text: string }[] = []
  doc.descendants(({ text }, position) => {
    if (text === undefined) return
    const last = runs.at(-1)
    // A bold c at 3 continues ab at 1, since 1 + 2 = 3; the next paragraph's text begins at 6 and
    // starts a new run.
    if (last && last.start + last.text.length === position) last.text += text
    else runs.push({ start: position, text })
  })
  return runs
}

function patternOf({ searchTerm, caseSensitive, matchWholeWord }: SearchQuery): RegExp | null {
  try {
    const { source, flags } = new RegExp(searchTerm, caseSensitive ? 'gu' : 'giu')
    // The group keeps an alternation whole: for cat|dog, both boundaries apply to both words.
    return new RegExp(matchWholeWord ? `\\b(?:${source})\\b` : source, flags)
  } catch {
    // While it is being typed, a term is often not yet a valid expression.
    return null
  }
}

export function findResults(doc: Node, query: SearchQuery): SearchResult[] {
  const pattern = query.searchTerm ? patternOf(query) : null
  if (!pattern) return []

  const results: SearchResult[] = []
  for (const { start, text } of textRuns(doc)) {
    for (const { 0: term, index } of text.matchAll(pattern)) {
      if (!term) break
      results.push({ from: start + index, to: start + index + term.length, term })
    }
  }
  return results
}
