import type {
  Code,
  Construct,
  Effects,
  Extension,
  Resolver,
  State,
  TokenizeContext,
} from 'micromark-util-types'

const SINGLE_MARKS = '[]!<&'
/** Of these, a whole run is one mark to a parser, but as many to whoever pairs them. */
const REPEATED_MARKS = '*_~`$'
const MOST_MARKS = 1000
const BACKSLASH = 92
const MEANINGFUL = new Set<Code>(
  [...SINGLE_MARKS, ...REPEATED_MARKS].map((mark) => mark.charCodeAt(0)).concat(BACKSLASH),
)
const UNDERLINES = '=-'
const UNDERLINE = 'setextUnderline'
const MOST_UNDERLINES = 1000
const QUOTATION = '>'
const BULLETS = '-*+'
const DIGITS = '0123456789'
const MOST_CONTAINERS = 1000
/** Each line is read anew for every list that it continues. */
const DEEPEST_COLUMN = 200

const forEach = (characters: string, construct: (character: string) => Construct) =>
  Object.fromEntries(
    [...characters].map((character) => [character.charCodeAt(0), construct(character)]),
  )

/** The codes below -2 are line endings. */
export const isLineEnd = (code: Code) => code === null || code < -2

const PUNCTUATION = /[!-/:-@[-`{-~]/
export const isBlank = (code: Code) => code === 32 || code === -1 || code === -2

/** A line without marks, the most of any text, in a few of the parser's many steps. */
const plainLine: Construct = {
  tokenize(effects, ok, nok) {
    const inside =
      (endsBlank: boolean): State =>
      (code) => {
        if (isLineEnd(code)) {
          // A blank there would be dropped, or break the line.
          if (endsBlank) return nok(code)
          effects.exit('data')
          effects.exit('paragraph')
          return ok(code)
        }
        if (MEANINGFUL.has(code)) return nok(code)
        effects.consume(code)
        return isBlank(code) ? afterBlank : afterWord
      }
    const afterBlank = inside(true)
    const afterWord = inside(false)
    return (code) => {
      effects.enter('paragraph')
      effects.enter('data')
      return afterWord(code)
    }
  },
}

const markedLine: Construct = {
  tokenize(effects, ok) {
    const inside: State = (code) => {
      if (isLineEnd(code)) {
        effects.exit('chunkText')
        effects.exit('paragraph')
        return ok(code)
      }
      effects.consume(code)
      return inside
    }
    return (code) => {
      effects.enter('paragraph')
      effects.enter('chunkText', { contentType: 'text' })
      return inside(code)
    }
  },
}

/** The rest of the line as a paragraph of its own. */
export function lineParagraph(effects: Effects, ok: State): State {
  return effects.attempt([plainLine, markedLine], ok, ok)
}

/** The parser would fail on an underline below it, and the rules know of no headings there. */
function followsLineParagraph({ events }: TokenizeContext): boolean {
  const last = events.findLast(([, { type }]) => type !== 'lineEnding' && type !== 'linePrefix')
  return last?.[1].type === 'paragraph'
}

/** Joined at once: a paragraph's end would take each such piece out of the whole list by itself. */
const joinData: Resolver = (events) => {
  const [before, , data] = events.slice(-3)
  if (before?.[0] !== 'exit' || before[1].type !== 'data' || !data) return events
  before[1].end = data[1].end
  events.length -= 2
  return events
}

/** One that escapes nothing, with the words after it. */
const plainBackslash: Construct = {
  name: 'plainBackslash',
  resolveTo: joinData,
  tokenize(effects, ok, nok) {
    const words: State = (code) => {
      if (isLineEnd(code) || MEANINGFUL.has(code)) {
        effects.exit('data')
        return ok(code)
      }
      effects.consume(code)
      return words
    }
    const after: State = (code) => {
      const escapes = isLineEnd(code) || PUNCTUATION.test(String.fromCharCode(code ?? 0))
      return escapes ? nok(code) : words(code)
    }
    return (code) => {
      effects.enter('data')
      effects.consume(code)
      return after
    }
  },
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
 * The time for a text grows with the square of its marks, and of its underlined headings, quotations and
 * lists. Beyond a thousand in one paragraph, or in one document, they are its words.
 */
export function limitMarks(): Extension {
  const hasManyMarks = counter(MOST_MARKS)
  const hasManyUnderlines = counter(MOST_UNDERLINES)
  const countedMark = (mark: string, isRepeated: boolean): Construct => {
    const code = mark.charCodeAt(0)
    function beginsRun({ events }: TokenizeContext, previous: Code): boolean {
      return !isRepeated || previous !== code || events.at(-1)?.[1].type === 'characterEscape'
    }
    return {
      name: 'countedMark',
      resolveTo: joinData,
      // Otherwise code could begin in the midst of a run.
      previous(previous) {
        return beginsRun(this, previous)
      },
      tokenize(effects, ok, nok) {
        if (!beginsRun(this, this.previous)) return nok
        let isWord = false
        const end: State = (next) => {
          effects.exit('data')
          return isWord ? ok(next) : nok(next)
        }
        const inside: State = (next) => {
          // Many small pieces would take long to join. Only an escape still has a meaning.
          if (isWord ? isLineEnd(next) || next === BACKSLASH : next !== code) return end(next)
          isWord ||= hasManyMarks(this)
          effects.consume(next)
          return isWord || isRepeated ? inside : end
        }
        return (first) => {
          effects.enter('data')
          return inside(first)
        }
      },
    }
  }
  const underline: Construct = {
    name: 'countedUnderline',
    tokenize(effects, ok, nok) {
      if (hasManyUnderlines(this.parser)) return lineParagraph(effects, ok)
      const { disable } = this.parser.constructs
      const others = disable.null?.filter((name) => name !== UNDERLINE) ?? []
      disable.null = followsLineParagraph(this) ? [...others, UNDERLINE] : others
      return nok
    },
  }
  const hasManyContainers = counter(MOST_CONTAINERS)
  let lastCounted: number | undefined
  const countContainer = ({ parser, now }: TokenizeContext) => {
    const { offset, column } = now()
    // Most are tried twice.
    if (offset === lastCounted) return
    lastCounted = offset
    const isWord = hasManyContainers(parser) || column > DEEPEST_COLUMN
    parser.constructs.disable.null = isWord ? ['blockQuote', 'list'] : []
  }
  const quotation: Construct = {
    name: 'countedQuotation',
    tokenize(effects, ok, nok) {
      countContainer(this)
      return nok
    },
  }
  const list = (isNumbered: boolean): Construct => ({
    name: 'countedList',
    tokenize(effects, ok, nok) {
      const afterMark: State = (code) => {
        if (isLineEnd(code) || isBlank(code)) countContainer(this)
        return nok(code)
      }
      const mark: State = (code) => {
        const character = String.fromCharCode(code ?? 0)
        const isDigit = DIGITS.includes(character)
        if (isNumbered && !isDigit && !'.)'.includes(character)) return nok(code)
        effects.consume(code)
        return isDigit ? mark : afterMark
      }
      return (code) => {
        effects.enter('data')
        return mark(code)
      }
    },
  })
  return {
    document: {
      ...forEach(QUOTATION, () => quotation),
      ...forEach(BULLETS, () => list(false)),
      ...forEach(DIGITS, () => list(true)),
    },
    text: {
      [BACKSLASH]: plainBackslash,
      ...forEach(SINGLE_MARKS, (mark) => countedMark(mark, false)),
      ...forEach(REPEATED_MARKS, (mark) => countedMark(mark, true)),
    },
    flow: forEach(UNDERLINES, () => underline),
  }
}
