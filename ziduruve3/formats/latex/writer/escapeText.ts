import { ESCAPED_CHARACTERS, FIGURE_SPACE, LIGATURES, NAMED_CHARACTERS } from '../vocabulary'
import { NO_BREAK_SPACE, withLigatures } from '../vocabulary'

const CONTROL_WORDS = new Map([...NAMED_CHARACTERS].map(([name, character]) => [character, name]))
const SEQUENCES = new Map([
  ...ESCAPED_CHARACTERS.map((character) => [character, `\\${character}`] as const),
  [NO_BREAK_SPACE, '~'],
])
const JOINED_SIGNS = new Map([...LIGATURES].map(([signs, character]) => [character, signs]))
const EXTRA_BLANKS = new RegExp(` [ ${FIGURE_SPACE}]+`, 'g')
/** Neighbours that TeX may join differently, as it takes the closing marks in ’” for those in ”’. */
const SPECIAL = /[?!][‘“]+|[‘“]{2,}|[’”]{2,}|[–—-]{2,}|[^\w ]|_/g

function keepApart(signs: string): string {
  const sources = [...signs].map((sign) => JOINED_SIGNS.get(sign) ?? sign)
  const joined = sources.join('')
  if (withLigatures(joined) === signs) return joined
  return sources.map((source) => (/^[-?!]$/.test(source) ? source : `{${source}}`)).join('')
}

/** Source that typesets as the given text. Typewriter fonts join no signs. */
export function escapeText(text: string, isTypewriter = false): string {
  return text
    .replace(SPECIAL, (character, index: number) => {
      if (character.length > 1 || JOINED_SIGNS.has(character)) {
        return isTypewriter ? character : keepApart(character)
      }
      const word = CONTROL_WORDS.get(character)
      if (!word) return SEQUENCES.get(character) ?? character
      // A control word swallows the blank after it.
      return text[index + 1] === ' ' ? `\\${word}{}` : `\\${word} `
    })
    .replace(EXTRA_BLANKS, (blanks) => ` ${'\\space'.repeat(blanks.length - 1)} `)
    .replaceAll(FIGURE_SPACE, '\\ ')
}

/** After `\\` and other commands, a leading bracket or star would be read as their argument. */
export function shieldStart(source: string): string {
  return source.replace(/^( *)([[*])/, '$1{$2}')
}

/** TeX skips a plain blank that begins a line. */
export function keepIndentation(source: string): string {
  return source.replace(/^ (?=\\space)/, '\\space')
}

/** Code has no command for a blank, and TeX refuses the sign that stands for it in the text. */
export function codeText(text: string): string {
  return text.replaceAll(FIGURE_SPACE, ' ')
}
