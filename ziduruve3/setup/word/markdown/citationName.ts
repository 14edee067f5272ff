/**
 * Brings the ids of a citation into one form, and finds those that begin with a query in either
 * case.
 */
export function withoutBrackets(text: string): string {
  return text.replace(/[[\]()]/g, '').trim()
}

/** The ids of a citation, with nothing but ";" between them. */
export function normalizeCitationName(text: string): string {
  return withoutBrackets(text.includes('@') ? text : `@${text}`)
    .split(';')
    .map((id) => id.trim())
    .filter(Boolean)
    .join(';')
}

const MOST_SUGGESTIONS = 5

export function suggestedIds(ids: string[], query: string): string[] {
  const matching = ids.filter((id) => id.toUpperCase().startsWith(query.toUpperCase()))
  return matching.sort().slice(0, MOST_SUGGESTIONS)
}
