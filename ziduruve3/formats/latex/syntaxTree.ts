// The body of a document as the converter sees it. Every node keeps its exact source, so that
// what the editor does not model can be written back untouched.

export interface Argument {
  optional: boolean
  /** With its brackets or braces. */
  source: string
  inner: string
  content: SyntaxNode[]
}

interface Fields {
  text: object
  space: object
  softbreak: object
  parbreak: object
  alignmentTab: object
  tie: object
  /** The name of `\\` is one backslash. */
  linebreak: { name: string; option: string; rules: string }
  /** A command that the editor models, with exactly the arguments that it takes. */
  command: { name: string; options: Argument[]; groups: Argument[] }
  /** Any other command, and stray syntax. */
  raw: { name: string }
  group: { content: SyntaxNode[] }
  /** In a table, `rules` is what stands in front of the next row, here and behind each line break. */
  environment: { name: string; args: Argument[]; rules: string; content: SyntaxNode[] }
  /** `$…$` is named "math" and `\[…\]` "displaymath", like their environments. */
  math: { name: string; formula: string }
  code: { name: string; options: string; language: string; text: string }
  verb: { starred: boolean; escape: string; text: string }
  link: { url: string; options: string; content: SyntaxNode[] | null }
}

export type NodeOf<Kind extends keyof Fields> = { kind: Kind; source: string } & Fields[Kind]
export type SyntaxNode = { [Kind in keyof Fields]: NodeOf<Kind> }[keyof Fields]

export interface LatexRoot {
  /** The whole document, preamble included. */
  source: string
  content: SyntaxNode[]
}

export function sourceOf(parts: { source: string }[]): string {
  return parts.map(({ source }) => source).join('')
}

export function isBlank({ kind }: SyntaxNode): boolean {
  return kind === 'space' || kind === 'softbreak' || kind === 'parbreak'
}

export function withoutOuterBlanks(nodes: SyntaxNode[]): SyntaxNode[] {
  const isContent = (node: SyntaxNode) => !isBlank(node)
  return nodes.slice(Math.max(nodes.findIndex(isContent), 0), nodes.findLastIndex(isContent) + 1)
}

export function isCommand(node: SyntaxNode, name: string): node is NodeOf<'command'> {
  return node.kind === 'command' && node.name === name
}
