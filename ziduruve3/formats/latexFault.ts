import { matchDelimiters } from './latex/reader/delimiters'
import { readTree } from './latex/reader/readTree'
import { Tokenizer } from './latex/reader/tokens'
import type { SyntaxNode } from './latex/syntaxTree'

const isKind: Record<string, (node: SyntaxNode) => boolean> = {
  command: ({ kind, source }) =>
    ['command', 'raw', 'link'].includes(kind) && /^\\(?!begin|end)/.test(source),
  environment: ({ kind, source }) => kind !== 'raw' && source.startsWith('\\begin'),
  group: ({ source }) => source.startsWith('{'),
}

/** Between commands of the document's own, such as `\be` and `\ee`, which only the document knows. */
const OWN_ENVIRONMENT = /^\\(?!begin|end)[a-zA-Z@]+\s[^]*\\(?!end)[a-zA-Z@]+$/

/** Why a piece of LaTeX is not the given kind of content. Throws when its braces do not match. */
export function latexFault(text: string, kind: string): string | undefined {
  const source = text.trim()
  if (matchDelimiters(source, new Tokenizer(source)).loose.has('}')) {
    throw new Error('A brace is not closed or not opened')
  }
  if (kind === 'fragment' || kind === 'commandfragment') return fragmentFault(source, kind)
  if (kind === 'environment' && OWN_ENVIRONMENT.test(source)) return undefined
  const nodes = readTree(source)
  if (kind === 'preamble') return preambleFault(nodes)
  const [only] = nodes
  if (!only || nodes.length > 1) return `Invalid ${kind}: Additional/Empty content`
  if (isKind[kind]?.(only) === false) return `Invalid ${kind}`
}

function preambleFault(nodes: SyntaxNode[]): string | undefined {
  if (nodes.length === 0) return 'Invalid preamble: Cannot be empty'
  if (nodes.some((node) => node.kind === 'environment' && node.name === 'document')) {
    return 'Invalid preamble: Cannot have document environment'
  }
}

/** A fragment is a command's arguments, so it is read behind a command. */
function fragmentFault(text: string, kind: string): string | undefined {
  // Of a command that the editor shows as a box, the arguments are told apart.
  const name = kind === 'fragment' ? 'command' : 'quill'
  const [command, ...further] = readTree(`\\${name}${text}`)
  if (further.length > 0) {
    const groups = kind === 'fragment' ? ' and/or group args {}' : ''
    return `Invalid ${kind}: Additional content. Can only contain optional args []${groups}`
  }
  if (!command || !('name' in command) || command.name !== name) return `Invalid ${kind}`
  if (command.kind === 'command' && command.groups.length > 0) {
    return `Invalid ${kind}: Can only contain optional args []`
  }
}
