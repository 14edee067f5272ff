/*
 * Cuts the source of an environment whose content is not parsed into its options, language and
 * text, or keeps it whole when its name is not modelled.
 */
import { closingDelimiter, showEndMarkers } from '../sourceText'
import type { SyntaxNode } from '../syntaxTree'

const MODELLED = ['verbatim', 'verbatim*', 'lstlisting', 'minted']

/** An environment whose content is not read. Only some have options, on their first line. */
export function listingNode(name: string, source: string): SyntaxNode {
  if (!MODELLED.includes(name)) {
    return { kind: 'environment', source, name, args: [], rules: '', content: [] }
  }
  let position = source.indexOf('}') + 1
  // Without the opener, or without its closing partner, close is -1 and the position stays where
  // it is.
  const take = (opener: string) => {
    const close = source[position] === opener ? closingDelimiter(source, position) : -1
    const argument = source.slice(position, close + 1)
    position += argument.length
    return argument
  }
  const options = name.startsWith('verbatim') ? '' : take('[')
  const language = name === 'minted' ? take('{').slice(1, -1) : ''
  const text = showEndMarkers(name, source.slice(position, source.lastIndexOf('\\end')))
  return { kind: 'code', source, name, options, language, text }
}
