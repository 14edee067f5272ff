const TAG_START = /<[a-z][^\s/>]*/gi
/** As browsers read it, who want neither quotes nor blanks between two. */
const ATTRIBUTE = /[\s/]*=?[^\s/>=]+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s>"'][^\s>]*)?)?/y

/** No element has as many. */
const MOST_ATTRIBUTES = 1000

/** A browser removes and finds attributes one by one: of a hundred thousand, that takes minutes. */
export function limitAttributes(html: string): string {
  const kept: string[] = []
  let end = 0
  const tags = new RegExp(TAG_START)
  while (tags.test(html)) {
    ATTRIBUTE.lastIndex = tags.lastIndex
    let count = 0
    while (ATTRIBUTE.test(html)) {
      tags.lastIndex = ATTRIBUTE.lastIndex
      if (++count === MOST_ATTRIBUTES) kept.push(html.slice(end, tags.lastIndex))
      if (count >= MOST_ATTRIBUTES) end = tags.lastIndex
    }
  }
  return kept.join('') + html.slice(end)
}
