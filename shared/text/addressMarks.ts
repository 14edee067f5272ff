import type { Construct, Extension } from 'micromark-util-types'

/** What ends an address may belong to the sentence, or close a mark around it. */
const address =
  /(?<![\p{L}\d/]|\]\()(?:https?:\/\/|www\.)(?:(?!["<>[\\\]`|])[!-~])*(?<![*_~.,:;!?')])/giu
const MARKS = '*_~'

/** The mark that opens right before an address ends it, also before a word. */
function withoutClosing(text: string, before: string): string {
  const [mark] = /(\*\*|~~)$/.exec(before) ?? []
  return mark ? text.split(mark, 1)[0]! : text
}

/** The marks in addresses such as "https://a.example/_anna_/" are letters of theirs. */
export function keepAddressMarks(source: string): Extension {
  const kept = new Set<number>()
  for (const { 0: found, index } of source.matchAll(address)) {
    const text = withoutClosing(found, source.slice(Math.max(index - 2, 0), index))
    for (let at = 0; at < text.length; at++) if (MARKS.includes(text[at]!)) kept.add(index + at)
  }
  const letter: Construct = {
    name: 'addressMark',
    tokenize(effects, ok, nok) {
      if (!kept.has(this.now().offset)) return nok
      return (code) => {
        effects.enter('data')
        effects.consume(code)
        effects.exit('data')
        return ok
      }
    },
  }
  return {
    text: Object.fromEntries([...MARKS].map((mark) => [mark.charCodeAt(0), letter])),
  }
}
