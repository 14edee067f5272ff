/*
 * Converts formulas and code listings into the editor's elements. Labels are cut out of a formula
 * first; a block keeps the first one as an attribute if it is an equation. Listings become either
 * a preformatted element or a container with their content and language.
 */
import type { Element } from 'hast'
import { element, text } from '../../html/tree'
import {
  closingDelimiter,
  LANGUAGE_OPTION,
  optionEntries,
  trimLines,
  trimSource,
} from '../sourceText'
import type { NodeOf } from '../syntaxTree'
import { div, span } from './scope'

/**
 * Escapes and comments are matched only to be stepped over, so in `\\label{` the pair of
 * backslashes is consumed and no label is found.
 */
const LABEL_OR_SKIPPED = /\\label\s*\{|\\.|%.*/g

function splitLabels(formula: string): { tex: string; labels: string[] } {
  const labels: string[] = []
  let tex = ''
  let from = 0
  for (const { 0: match, index } of formula.matchAll(LABEL_OR_SKIPPED)) {
    const open = index + match.length - 1
    const close = match.startsWith('\\label') ? closingDelimiter(formula, open) : -1
    // Passes over matches inside a label already taken, and leaves a label without a closing brace
    // in the formula.
    if (close < 0 || index < from) continue
    labels.push(formula.slice(open + 1, close))
    tex += formula.slice(from, index)
    from = close + 1
  }
  // A label on a line of its own leaves a blank line, which mathematics must not hold.
  return { tex: trimSource((tex + formula.slice(from)).replace(/\n\s*\n/g, '\n')), labels }
}

export function convertInlineMath({ formula }: NodeOf<'math'>): Element {
  return span('inline-tex', { tex: splitLabels(formula).tex })
}

/** Undefined for alignments of several lines, which the editor does not model. */
export function convertBlockMath({ name, formula }: NodeOf<'math'>): Element | undefined {
  if (name !== 'displaymath' && !name.includes('equation')) return undefined
  const { tex, labels } = splitLabels(formula)
  const rawlabel = (name === 'equation' && labels[0]) || ''
  // Only an equation without a label needs the mark; `equation*` gets neither.
  const numbered = name === 'equation' && !rawlabel ? 'true' : undefined
  return div('block-tex', { tex, rawlabel, numbered })
}

function listingLanguage(options: string): string | undefined {
  const values = optionEntries(options).map((entry) => LANGUAGE_OPTION.exec(entry)?.[2])
  // The first entry that names a language decides, even if others follow.
  return values.find((value) => value !== undefined)?.trim()
}

export function convertCode({ name, options, language, text: code }: NodeOf<'code'>): Element {
  const content = trimLines(code)
  if (name.startsWith('verbatim')) {
    const starred = String(name.includes('*'))
    return element('pre', { starred }, [element('code', {}, [text(content)])])
  }
  const shown = (name === 'minted' ? language : listingLanguage(options)) || 'text'
  return div(name, { content, language: shown, attribute: options })
}
