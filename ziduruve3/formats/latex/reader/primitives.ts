// TeX's own commands that take something without braces, as in `\parskip 6pt plus 1pt`. Blanks and
// digits are counted, because the expressions could share out a long row of them in many ways.
const UNIT = String.raw`(?:true\s{0,9})?(?:pt|pc|in|bp|cm|mm|dd|cc|sp|em|ex|mu|fil{1,3})`
/** Some commands that only sound like a length. */
const NO_LENGTH = String.raw`big|med|small|(?:no)?indent(?![a-zA-Z@])|(?:top|mid|bottom|cmid|special|[hv])rule`
const REGISTER = String.raw`(?!${NO_LENGTH})[a-zA-Z@]*(?:skip|indent|width|height|depth|[hv]size|sep|rule|length)`
const COUNTER = String.raw`[a-z]*(?:penalty|tolerance|badness|demerits|hyphenmin|char)|hangafter|looseness|tracing[a-z]+`
const FACTOR = String.raw`[-+]?\s{0,9}(?:\d{1,9}(?:\.\d{0,9})?|\.\d{1,9})`
const LENGTH = String.raw`(?:${FACTOR}\s{0,9}${UNIT}|(?:${FACTOR}|[-+])?\s{0,9}\\${REGISTER}(?![a-zA-Z@]))`
const GLUE = String.raw`${LENGTH}(?:\s{0,9}(?:plus|minus)\s{0,9}${LENGTH})*`
const NUMBER = '(?:[-+]?\\d+|"[\\dA-F]+|\'[0-7]+|`\\\\?.)'
const VALUE = String.raw`(?:${GLUE}|${NUMBER})`
const COMMAND = String.raw`\\(?:[a-zA-Z@]+|.)`

const COMPLETE = new RegExp(
  [
    String.raw`\\(?:${REGISTER}|${COUNTER})\s{0,9}=\s{0,9}(?:${VALUE}|${COMMAND})`,
    // Packages have registers of any name.
    String.raw`\\[a-zA-Z@]+=${VALUE}`,
    String.raw`\\(?:${REGISTER}|kern|raise|lower|moveleft|moveright)\s{0,9}${GLUE}`,
    String.raw`\\(?:${COUNTER}|accent)\s{0,9}${NUMBER}`,
    String.raw`\\(?:cat|lc|uc|sf)code\s{0,9}${NUMBER}\s{0,9}=?\s{0,9}${NUMBER}`,
    String.raw`\\(?:advance|multiply|divide)\s{0,9}${COMMAND}\s{0,9}(?:by\s{0,9})?${VALUE}`,
    String.raw`\\if(?:num|dim)[^<=>\n$]{1,100}[<=>]\s{0,9}(?:${VALUE}|${COMMAND})`,
    String.raw`\\[hv]rule(?:\s{0,9}(?:width|height|depth)\s{0,9}${LENGTH})+`,
    String.raw`\\input\s{1,9}(?:"[^"\n]{1,200}"|[^\s{}\\%"]{1,200})`,
    String.raw`\\string\s{0,9}[^a-zA-Z\d\s{}%\\]`,
    String.raw`\\let\s{0,9}${COMMAND}\s{0,9}=?\s{0,9}(?:${COMMAND}|[^\s{}])`,
  ].join('|'),
  'y',
)
const BEFORE_ARGUMENTS = new RegExp(
  [
    String.raw`\\(?:[hv]box|vtop)\s{0,9}(?:to|spread)\s{0,9}${LENGTH}`,
    String.raw`\\(?:(?:re)?newcommand|providecommand|DeclareRobustCommand)\*?\s{0,9}${COMMAND}`,
    String.raw`\\protect\s{0,9}\\footnote(?:mark)?(?![a-zA-Z@])`,
    String.raw`\\[gex]?def\s{0,9}${COMMAND}[^{}]{0,200}(?=\{)`,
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
