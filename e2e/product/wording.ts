import english from '@i18n/en'

/** Matches a name that begins with what one of these English texts is in the window's language. */
export type Wording = (...texts: string[]) => RegExp

function flatten(messages: object, prefix = ''): [key: string, text: string][] {
  return Object.entries(messages).flatMap(([name, value]) =>
    typeof value === 'string' ? [[prefix + name, value]] : flatten(value, `${prefix}${name}.`),
  )
}

const ENGLISH = flatten(english)

const escaped = (text: string) => text.replace(/[$()*+.?[\\\]^{|}]/g, '\\$&')

export function wordingOf(catalogue: object): Wording {
  const translated = new Map(flatten(catalogue))
  return (...texts) => {
    const found = ENGLISH.filter(([, text]) => texts.includes(text))
    if (found.length === 0) throw new Error(`No message reads ${texts.join(' or ')}`)
    const names = found.map(([key, text]) => escaped(translated.get(key) ?? text))
    return new RegExp(`^(?:${names.join('|')})(?![a-z])`)
  }
}

const GROUPS = [...Object.keys(english), '$vuetify'].map(escaped).join('|')
const UNFINISHED = new RegExp(
  `(?<![\\w.])(?:${GROUPS})\\.[a-zA-Z][\\w.]+|\\{\\w+\\}|\\[object \\w+|\\b(?:undefined|NaN)\\b`,
  'g',
)

/** Message keys, unfilled placeholders and the like in a text that a user would read. */
export function unfinishedIn(text: string): string[] {
  return text.match(UNFINISHED) ?? []
}
