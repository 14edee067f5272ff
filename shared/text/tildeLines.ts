import type { Construct, Extension, State } from 'micromark-util-types'
import { isBlank, isLineEnd } from './limitMarks'

const TILDE = 126
const BACKTICK = 96
const FENCED_CODE = 'codeFenced'

/** The opening tildes of a block of code, in a pattern for lines. */
export const TILDE_FENCE = '~{3,}(?!~|.*~[ \\t]*$)'

const drawnHeading: Construct = {
  tokenize(effects, ok, nok) {
    let opening = 0
    let isOpening = true
    let isClosed = false
    const inside: State = (code) => {
      if (isLineEnd(code)) {
        effects.exit('data')
        return opening >= 3 && isClosed ? ok(code) : nok(code)
      }
      isOpening &&= code === TILDE
      if (isOpening) opening++
      else if (!isBlank(code)) isClosed = code === TILDE
      effects.consume(code)
      return inside
    }
    return (code) => {
      effects.enter('data')
      return inside(code)
    }
  },
}

/**
 * "~~~ Friday ~~~" is how people draw a heading. Read as the beginning of a block of code, it would not
 * be shown, and all that follows would be code.
 */
export function keepTildeLines(): Extension {
  const beforeFence = (code: number): Construct => ({
    name: 'beforeFence',
    tokenize(effects, ok, nok) {
      const { disable } = this.parser.constructs
      const goOn =
        (isText: boolean): State =>
        (next) => {
          const others = (disable.null ?? []).filter((name) => name !== FENCED_CODE)
          disable.null = isText ? [...others, FENCED_CODE] : others
          return nok(next)
        }
      return code === TILDE ? effects.check(drawnHeading, goOn(true), goOn(false)) : goOn(false)
    },
  })
  return { flow: { [TILDE]: beforeFence(TILDE), [BACKTICK]: beforeFence(BACKTICK) } }
}
