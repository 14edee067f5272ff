import { fromHtml } from 'hast-util-from-html'

const TOKEN = /<!\[CDATA\[|\]\]>|&(?:(#?\w{1,31});)?|<!DOCTYPE\b|<(?![a-z_:/]|\?[a-z]|!--)/gi
const LONGEST_TOKEN = 33
const XML_REFERENCE = /^(?:#.*|amp|lt|gt|quot|apos)$/

/** XML knows five names, and HTML the others that a writer of notes may use. */
function readReference(name: string): string {
  const [text] = fromHtml(`&${name};`, { fragment: true }).children
  return text?.type === 'text' ? text.value.replaceAll('&', '&amp;') : ''
}

/**
 * Escapes the signs that exporters leave as they stand, such as the "&" of an address. A parser takes
 * what follows one for its name, up to a sign that may come many notes later. The XML may be given in
 * pieces: what is still undecided at a piece's end comes with the next one.
 */
export function createXmlRepair() {
  let inCharacterData = false
  let undecided = ''

  function repair(token: string, name: string | undefined): string {
    if (inCharacterData || token === '<![CDATA[') {
      inCharacterData = token !== ']]>'
      return token
    }
    if (token.length === '<!DOCTYPE'.length && token.startsWith('<!')) return token.toUpperCase()
    if (token === ']]>') return ']]&gt;'
    if (token === '<') return '&lt;'
    if (!name) return '&amp;'
    return XML_REFERENCE.test(name) ? token : readReference(name)
  }

  return (piece: string, isLast: boolean): string => {
    const text = undecided + piece
    const limit = isLast ? text.length : Math.max(0, text.length - LONGEST_TOKEN)
    let repaired = ''
    let end = 0
    for (const { 0: token, 1: name, index } of text.matchAll(TOKEN)) {
      if (index >= limit) break
      repaired += text.slice(end, index) + repair(token, name)
      end = index + token.length
    }
    const next = Math.max(end, limit)
    undecided = text.slice(next)
    return repaired + text.slice(end, next)
  }
}
