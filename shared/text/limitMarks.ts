import type { Construct, Effects, Extension, State } from 'micromark-util-types'

const MARKS = '*_~[]!`<&$'
const MOST_MARKS = 1000
const UNDERLINES = '=-'
const MOST_UNDERLINES = 1000

const forEach = (characters: string, construct: Construct) =>
  Object.fromEntries([...characters].map((character) => [character.charCodeAt(0), construct]))

/** The rest of the line as a paragraph of its own. */
export function lineParagraph(effects: Effects, ok: State): State {
  const inside: State = (code) => {
    // The codes below -2 are line endings.
    if (code !== null && code >= -2) {
      effects.consume(code)
      return inside
    }
    effects.exit('chunkText')
    effects.exit('paragraph')
    return ok(code)
  }
  return (code) => {
    effects.enter('paragraph')
    effects.enter('chunkText', { contentType: 'text' })
    return inside(code)
  }
}

/** Whether more than `most` have been tried in one place. */
function counter(most: number): (place: object) => boolean {
  const counts = new WeakMap<object, number>()
  return (place) => {
    const count = (counts.get(place) ?? 0) + 1
    counts.set(place, count)
    return count > most
  }
}

/**
 * The time for a text grows with the square of its marks and of its underlined headings. Beyond a
 * thousand in one paragraph, or in one document, they are its words.
 */
export function limitMarks(): Extension {
  const hasManyMarks = counter(MOST_MARKS)
  const hasManyUnderlines = counter(MOST_UNDERLINES)
  const mark: Construct = {
    name: 'countedMark',
    tokenize(effects, ok, nok) {
      if (!hasManyMarks(this)) return nok
      return (code) => {
        effects.enter('data')
        effects.consume(code)
        effects.exit('data')
        return ok
      }
    },
  }
  const underline: Construct = {
    name: 'countedUnderline',
    tokenize(effects, ok, nok) {
      return hasManyUnderlines(this.parser) ? lineParagraph(effects, ok) : nok
    },
  }
  return { text: forEach(MARKS, mark), flow: forEach(UNDERLINES, underline) }
}
