import { serializeHtml } from '../html/tree'
import { convertContent } from './reader/blocks'
import type { LatexRoot } from './syntaxTree'

const COLOR_DEFINITION = /\\(?:definecolor|providecolor|colorlet)\s*(?:\[\w*\])?\s*\{([^{}]*)\}/g

const SHORTHANDS = /\\usepackage\s*(?:\[[^\]]*\])?\s*\{[^}]*\b(?:babel|n?german)\b/

/** Turns the body of a document into the editor's HTML. */
export class LatexConverter {
  /** `standardiseColor` gives the hash form of a CSS colour name, if it is one. */
  constructor(private readonly standardiseColor: (name: string) => string | undefined) {}

  convert({ source, content }: LatexRoot): string {
    const ownColors = new Set([...source.matchAll(COLOR_DEFINITION)].map(([, name]) => name))
    const colorOf = (name: string) =>
      ownColors.has(name) ? undefined : this.standardiseColor(name)
    const hasShorthands = SHORTHANDS.test(source)
    const children = convertContent(content, { colorOf, hasShorthands })
    return serializeHtml({ type: 'root', children })
  }
}
