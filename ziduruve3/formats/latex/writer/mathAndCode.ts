import type { Element } from 'hast'
import { attribute, textOf } from '../../html/tree'
import { closeComment, LANGUAGE_OPTION, optionEntries } from '../sourceText'
import { environment } from './environment'
import type { Preamble } from './preamble'

export function formatBlockTex(node: Element, preamble: Preamble): string {
  preamble.checkAndAddMath(attribute(node, 'tex'))
  const tex = closeComment(attribute(node, 'tex'))
  const label = attribute(node, 'rawlabel')
  if (label) return environment('equation', '', `${tex} \\label{${label}}`)
  return attribute(node, 'numbered') === 'true' ? environment('equation', '', tex) : `\\[${tex}\\]`
}

export function formatPre(node: Element): string | undefined {
  const name = attribute(node, 'starred') === 'true' ? 'verbatim*' : 'verbatim'
  return textOf(node) ? environment(name, '', textOf(node)) : undefined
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
  return environment('lstlisting', options, attribute(node, 'content'))
}

export function formatMinted(node: Element, preamble: Preamble): string {
  preamble.checkAndAddPackage('minted')
  const args = `${attribute(node, 'attribute')}{${attribute(node, 'language') || 'text'}}`
  return environment('minted', args, attribute(node, 'content'))
}
