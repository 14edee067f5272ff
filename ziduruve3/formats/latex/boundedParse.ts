import { latexParser } from 'latex-utensils'

// Unbalanced source can keep the parser backtracking for ever. Sound source needs less than a step
// for each character, so counting steps tells the two apart early, however busy the machine is.
const SPARE_STEPS = 20_000
const STEPS_PER_CHARACTER = 5
const TIMEOUT_MS = 20_000
const RULES_PER_CLOCK_READING = 100_000

/** The top-level nodes of the source. Throws when it cannot be read. */
export function boundedParse(source: string): latexParser.Node[] {
  const deadline = Date.now() + TIMEOUT_MS
  let stepsLeft = SPARE_STEPS + STEPS_PER_CHARACTER * source.length
  let rulesTried = 0
  function giveUpIf(isSpent: boolean) {
    if (isSpent) throw new Error('The source is too tangled')
  }
  // The parser calls only `check` of its time keeper, whose class it does not export.
  const timeout = {
    check: () => giveUpIf(--stepsLeft < 0),
  } as unknown as latexParser.ParserOptions['timeout']
  // It does not call it among brackets, but it tells a tracer of every rule.
  const tracer = {
    trace: () => giveUpIf(++rulesTried % RULES_PER_CLOCK_READING === 0 && Date.now() > deadline),
  }
  return latexParser.parse(source, { timeout, tracer }).content
}
