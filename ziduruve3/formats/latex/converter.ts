import type { Element } from 'hast'
import { serializeHtml } from '../html/tree'
import { convertContent } from './reader/blocks'
import type { LatexRoot } from './syntaxTree'
import { typeOf } from './vocabulary'

const COLOR_DEFINITION = /\\(?:definecolor|providecolor|colorlet)\s*(?:\[\w*\])?\s*\{([^{}]*)\}/g

function isBlankLine(block?: Element): boolean {
  const [only] = block?.children ?? []
  return only?.type === 'text' && only.value === ''
}

function collapseBlankLines(blocks: Element[]): Element[] {
  return blocks.filter((block, index) => !isBlankLine(block) || !isBlankLine(blocks[index - 1]))
}

function trimSection(blocks: Element[]): Element[] {
  const besideSection = (index: number) =>
    typeOf(blocks[index - 1]) === 'section' || typeOf(blocks[index + 1]) === 'section'
  return blocks.filter((block, index) => !isBlankLine(block) || !besideSection(index))
}

/** Turns the body of a document into the editor's HTML. */
export class LatexConverter {
  /** `standardiseColor` gives the hash form of a CSS colour name, if it is one. */
  constructor(private readonly standardiseColor: (name: string) => string | undefined) {}

  convert({ source, content }: LatexRoot): string {
    const ownColors = new Set([...source.matchAll(COLOR_DEFINITION)].map(([, name]) => name))
    const colorOf = (name: string) =>
      ownColors.has(name) ? undefined : this.standardiseColor(name)
    const children = trimSection(collapseBlankLines(convertContent(content, { colorOf })))
    return serializeHtml({ type: 'root', children })
  }
}
