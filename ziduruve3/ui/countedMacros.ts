interface Token {
  text: string
}

/** As the typesetter keeps it: the tokens and each argument stand backwards. */
interface Definition {
  tokens: Token[]
  numArgs: number
  delimiters?: string[][]
}

interface Expander {
  consumeArgs(count: number, delimiters?: string[][]): Token[][]
}

const isDefinition = (value: unknown): value is Definition =>
  typeof value === 'object' && value !== null && 'numArgs' in value && !('unexpandable' in value)

/**
 * Takes up the macros that a formula defines. The typesetter counts how often they are used, but not what they stand
 * for: a few thousand characters could define millions. Past that many signs, this throws.
 */
export function countedMacros(mostSigns: number): Record<string, object> {
  let left = mostSigns

  function spend(count: number): void {
    left -= count
    if (left < 0) throw new Error('The macros of this formula stand for too much')
  }

  function expand({ tokens, numArgs, delimiters }: Definition, expander: Expander): Definition {
    const values = expander.consumeArgs(numArgs, delimiters)
    spend(tokens.length)
    if (numArgs === 0) return { tokens, numArgs }
    const expanded: Token[] = []
    for (let at = tokens.length - 1; at >= 0; at--) {
      const token = tokens[at]!
      if (token.text !== '#') {
        expanded.push(token)
        continue
      }
      // "#1" stands for an argument, and "##" for the sign itself.
      const next = tokens[--at]
      const value = next?.text === '#' ? [next] : (values[Number(next?.text) - 1] ?? [])
      spend(value.length)
      for (const part of value.toReversed()) expanded.push(part)
    }
    return { tokens: expanded.reverse(), numArgs: 0 }
  }

  return new Proxy<Record<string, object>>(
    {},
    {
      set: (macros, name, value: unknown) =>
        Reflect.set(
          macros,
          name,
          isDefinition(value) ? (expander: Expander) => expand(value, expander) : value,
        ),
    },
  )
}
