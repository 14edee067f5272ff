import type { MainStore } from '@window/services/mainStore'
import type { SearchFilter } from '@window/services/sessionState'

/**
 * What names a tag in a search address. A second-generation tag goes by the server's id; until it
 * has one, by its local id behind a mark, so that the two kinds cannot be confused.
 */
export function tagKey(tag: Partial<SearchFilter>, secondGeneration: boolean): string {
  if (!secondGeneration) return String(tag.id)
  return tag.externalId || `local:${tag.id}`
}

/** An address may still hold the local id of a tag that the server has named since. */
export function isTagAmong(
  keys: string[],
  tag: Partial<SearchFilter>,
  secondGeneration: boolean,
): boolean {
  if (keys.includes(tagKey(tag, secondGeneration))) return true
  return secondGeneration && keys.includes(`local:${tag.id}`)
}

function parameterOf(filter: SearchFilter, secondGeneration: boolean): [string, string] {
  switch (filter.type) {
    case 'favourite':
      return ['favourite', 'true']
    case 'tag':
      return ['tags', tagKey(filter, secondGeneration)]
    case 'activity':
    case 'sentiment':
      return [filter.type, String(filter.id)]
  }
}

/** The time makes every launch a new address, so that the results page searches again. */
export function searchAddress(
  query: MainStore['searchQuery'],
  secondGeneration: boolean,
  time: number,
): string {
  const parameters = new Map<string, string[]>(query.text ? [['query', [query.text]]] : [])
  for (const filter of query.filters) {
    const [key, value] = parameterOf(filter, secondGeneration)
    parameters.set(key, [...(parameters.get(key) ?? []), value])
  }
  const pairs = [...parameters].map(
    ([key, values]) => `${key}=${encodeURIComponent(values.join(','))}`,
  )
  return `/search/results?${pairs.join('&')}&time=${time}`
}
