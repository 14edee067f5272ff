const TEX_SYNTAX = /[\\^_{}]/
/** A single letter beside an operator is a variable. */
const VARIABLE = /(?<!\p{L})\p{L} *[-+*/=<>]|[-+*/=<>] *\p{L}(?!\p{L})/u
const TEX_ALPHABET = /[a-z\p{Script=Greek}]/iu
const WORDS = /\p{L}{2}[,;:.!?]* +\p{L}{2}/u
/** It joins what stands on both sides of a dollar sign, as in "20 $ + a 5 $ tip". */
const OUTER_OPERATOR = /^[-+*/=] +\S|\S +[-+*/=]$/

/**
 * Whether what stands between two dollar signs is only text: prices, as in "5 $ or 6 $" and
 * "$ 5 - $ 6", or words, as in "more $ for rent and less $ for fun". `before` and `after` are the
 * characters on the other sides of the signs.
 */
export function isProse(inside: string, before: string, after: string): boolean {
  if (TEX_SYNTAX.test(inside)) return false
  if (WORDS.test(inside) || OUTER_OPERATOR.test(inside)) return true
  if (VARIABLE.test(inside)) return false

  const followsAmount = /\d ?$/.test(before)
  const precedesAmount = /^ ?\d/.test(after)
  if (followsAmount && (precedesAmount || /\d$/.test(inside))) return !/^\p{L}$/u.test(inside)
  const hasWord = /\p{L}{2}/u.test(inside)
  if (/^\d/.test(inside) && (precedesAmount || (hasWord && /\d$/.test(inside)))) return true

  if (/[+*=<>]/.test(inside)) return false
  const letters = inside.match(/\p{L}/gu) ?? []
  const words = inside.match(/\p{L}{2,}/gu) ?? []
  // A product of variables, such as "abc", is short.
  return words.length > 1 || /^\p{Ll}{4,}$/u.test(inside) || !letters.every(isInTexAlphabet)
}

const isInTexAlphabet = (letter: string) => TEX_ALPHABET.test(letter)
