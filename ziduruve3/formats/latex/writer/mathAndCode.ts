import type { Element } from 'hast'
import { attribute, textOf } from '../../html/tree'
import { matchDelimiters } from '../reader/delimiters'
import { closeComment, LANGUAGE_OPTION, optionEntries, trimSource } from '../sourceText'
import { environment, listing } from './environment'
import { codeText, escapeText } from './escapeText'
import type { Preamble } from './preamble'

/** The formula between its delimiters; undefined when it would not end with them, as `\\frac{1`. */
function wholeFormula(
  open: string,
  tex: string,
  close: string,
  { tokenizer }: Preamble,
): string | undefined {
  // Mathematics must not hold a blank line, and two dollar signs in a row would open a display.
  const formula = closeComment(trimSource(tex).replace(/\n\s*\n/g, '\n')) || ' '
  const source = open + formula + close
  const { closers, loose } = matchDelimiters(source, tokenizer)
  return closers.get(0)?.end === source.length && loose.size === 0 ? source : undefined
}

export function formatInlineTex(tex: string, preamble: Preamble): string {
  const source = wholeFormula('$', tex, '$', preamble)
  if (!source) return escapeText(`$${tex}$`.replace(/\s+/g, ' '))
  preamble.checkAndAddMath(tex)
  return source
}

/** LaTeX takes these between dollar signs only, as long as `amsmath` is not loaded. */
const NUMBERED_BY_HAND = /\\l?eqno(?![a-zA-Z@])/

export function formatBlockTex(node: Element, preamble: Preamble): string {
  const tex = attribute(node, 'tex')
  const label = attribute(node, 'rawlabel')
  const source = wholeFormula('\\[', tex, '\\]', preamble)
  if (!source) return listing('verbatim', '', `\\[${tex}\\]`)
  preamble.checkAndAddMath(tex)
  const formula = source.slice(2, -2)
  if (label) return environment('equation', '', `${formula} \\label{${label}}`)
  if (NUMBERED_BY_HAND.test(tex)) return `$$${formula}$$`
  if (attribute(node, 'numbered') !== 'true') return source
  // Mathematics must not hold a blank line, and a comment has ended its own already.
  return environment('equation', '', formula.replace(/\n$/, ''))
}

export function formatPre(node: Element): string | undefined {
  const name = attribute(node, 'starred') === 'true' ? 'verbatim*' : 'verbatim'
  return textOf(node) ? listing(name, '', codeText(textOf(node))) : undefined
}

/** Brings a language option in line with the listing's language, but never adds one. */
function checkLanguage(options: string, language: string): string {
  const entries = optionEntries(options)
  const index = entries.findIndex((entry) => LANGUAGE_OPTION.test(entry))
  const [, key, value] = LANGUAGE_OPTION.exec(entries[index] ?? '') ?? []
  if (language.toLowerCase() === 'text' && key) entries.splice(index, 1)
  else if (key && value?.trim() !== language) entries[index] = key + language
  else return options
  return entries.length > 0 ? `[${entries.join(',')}]` : ''
}

export function formatLstlisting(node: Element, preamble: Preamble): string {
  preamble.checkAndAddPackage('listings')
  const options = checkLanguage(attribute(node, 'attribute'), attribute(node, 'language') || 'text')
  return listing('lstlisting', options, attribute(node, 'content'))
}

export function formatMinted(node: Element, preamble: Preamble): string {
  preamble.checkAndAddPackage('minted')
  const args = `${attribute(node, 'attribute')}{${attribute(node, 'language') || 'text'}}`
  return listing('minted', args, attribute(node, 'content'))
}
