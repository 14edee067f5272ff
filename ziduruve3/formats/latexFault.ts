import type { latexParser } from 'latex-utensils'
import { boundedParse } from './latex/boundedParse'

type LatexNode = latexParser.Node

const expectedKinds = new Map([
  ['command', /^command/],
  ['environment', /^env/],
  ['group', /^arg\.group$/],
])

/** Why a piece of LaTeX is not the given kind of content. Throws when it cannot be parsed. */
export function latexFault(text: string, kind: string): string | undefined {
  const nodes = topLevelNodes(text)
  if (kind === 'preamble') return preambleFault(nodes)
  if (kind === 'fragment' || kind === 'commandfragment') return fragmentFault(text, kind)
  const [only] = nodes
  if (!only || nodes.length > 1) return `Invalid ${kind}: Additional/Empty content`
  if (expectedKinds.get(kind)?.test(only.kind) === false) return `Invalid ${kind}`
}

function topLevelNodes(text: string): LatexNode[] {
  return boundedParse(text.trim())
}

function preambleFault(nodes: LatexNode[]): string | undefined {
  if (nodes.length === 0) return 'Invalid preamble: Cannot be empty'
  if (nodes.some((node) => node.kind === 'env' && node.name === 'document')) {
    return 'Invalid preamble: Cannot have document environment'
  }
}

/** A fragment is a command's arguments, so it is parsed behind a command. */
function fragmentFault(text: string, kind: string): string | undefined {
  const [command, ...further] = topLevelNodes(`\\fakecommand${text}`)
  if (further.length > 0) {
    const groups = kind === 'fragment' ? ' and/or group args {}' : ''
    return `Invalid ${kind}: Additional content. Can only contain optional args []${groups}`
  }
  if (command?.kind !== 'command' || command.name !== 'fakecommand') return `Invalid ${kind}`
  if (kind === 'commandfragment' && command.args.some((arg) => arg.kind !== 'arg.optional')) {
    return `Invalid ${kind}: Can only contain optional args []`
  }
}
