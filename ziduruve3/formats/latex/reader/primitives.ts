// TeX's own commands that take something without braces, as in `\parskip 6pt plus 1pt`.
const UNIT = String.raw`(?:true\s*)?(?:pt|pc|in|bp|cm|mm|dd|cc|sp|em|ex|mu|fil{1,3})`
/** Some commands that only sound like a length. */
const NO_LENGTH = String.raw`big|med|small|(?:no)?indent(?![a-zA-Z@])|(?:top|mid|bottom|cmid|special|[hv])rule`
const REGISTER = String.raw`(?!${NO_LENGTH})[a-zA-Z@]*(?:skip|indent|width|height|depth|[hv]size|sep|rule|length)`
const COUNTER = String.raw`[a-z]*(?:penalty|tolerance|badness|demerits|hyphenmin|char)|hangafter|looseness|tracing[a-z]+`
const FACTOR = String.raw`[-+]?\s*(?:\d+\.?\d*|\.\d+)`
const LENGTH = String.raw`(?:${FACTOR}\s*${UNIT}|(?:${FACTOR}|[-+])?\s*\\${REGISTER}(?![a-zA-Z@]))`
const GLUE = String.raw`${LENGTH}(?:\s*(?:plus|minus)\s*${LENGTH})*`
const NUMBER = '(?:[-+]?\\d+|"[\\dA-F]+|\'[0-7]+|`\\\\?.)'
const VALUE = String.raw`(?:${GLUE}|${NUMBER})`
const COMMAND = String.raw`\\(?:[a-zA-Z@]+|.)`

const COMPLETE = new RegExp(
  [
    String.raw`\\(?:${REGISTER}|${COUNTER})\s*=\s*(?:${VALUE}|${COMMAND})`,
    String.raw`\\(?:${REGISTER}|kern|raise|lower|moveleft|moveright)\s*${GLUE}`,
    String.raw`\\(?:${COUNTER}|accent)\s*${NUMBER}`,
    String.raw`\\(?:cat|lc|uc|sf)code\s*${NUMBER}\s*=?\s*${NUMBER}`,
    String.raw`\\(?:advance|multiply|divide)\s*${COMMAND}\s*(?:by\s*)?${VALUE}`,
    String.raw`\\if(?:num|dim)[^<=>\n$]{1,100}[<=>]\s*(?:${VALUE}|${COMMAND})`,
    String.raw`\\[hv]rule(?:\s*(?:width|height|depth)\s*${LENGTH})+`,
    String.raw`\\let\s*${COMMAND}\s*=?\s*(?:${COMMAND}|[^\s{}])`,
  ].join('|'),
  'y',
)
const BEFORE_ARGUMENTS = new RegExp(
  [
    String.raw`\\(?:[hv]box|vtop)\s*(?:to|spread)\s*${LENGTH}`,
    String.raw`\\(?:(?:re)?newcommand|providecommand|DeclareRobustCommand)\*?\s*${COMMAND}`,
    String.raw`\\[gex]?def\s*${COMMAND}[^{}]{0,200}(?=\{)`,
  ].join('|'),
  'y',
)

/** Where such a command ends, and whether brackets and braces after it are still its own. */
export function primitiveAt(source: string, start: number) {
  for (const pattern of [BEFORE_ARGUMENTS, COMPLETE]) {
    pattern.lastIndex = start
    if (pattern.test(source)) {
      return { end: pattern.lastIndex, takesArguments: pattern === BEFORE_ARGUMENTS }
    }
  }
}
