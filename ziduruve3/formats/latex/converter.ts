/*
 * Searches the raw source for colours and paragraph-ending commands that the document defines
 * itself, and hands these with the nodes to `convertContent`. The elements that come back are
 * serialized, unless `isTooDense` holds for them: then a single paragraph made from the source
 * takes their place.
 */
import { element, serializeHtml } from '../html/tree'
import { isTooDense } from './drawingCost'
import { convertContent } from './reader/blocks'
import { environmentSpan } from './reader/scope'
import { closingDelimiter, hasShorthands } from './sourceText'
import { type LatexRoot, sourceOf } from './syntaxTree'

const COLOR_DEFINITION = /\\(?:definecolor|providecolor|colorlet)\s*(?:\[\w*\]\s*)?\{([^{}]*)\}/g

/**
 * For `\newcommand{\foo}[1]{` the name is `foo`, and the match stops before the last brace.
 */
const OWN_COMMAND =
  /\\(?:(?:re)?newcommand|providecommand|[gex]?def)\*?\s*\{?\\([a-zA-Z@]+)(?:[^{\\a-zA-Z@][^{}\\]*)?(?=\{)/g
const LONGEST_DEFINITION = 2000
/**
 * The lookahead lets `\par` count but not `\parbox`.
 */
const PARAGRAPH_END = /\\(?:par|vskip|vfill?|(?:big|med|small)(?:skip|break))(?![a-zA-Z@])/

/** The commands that the document defines and that may end a paragraph. */
function ownParagraphEnds(source: string): Set<string> {
  const ends = [...source.matchAll(OWN_COMMAND)].filter(({ 0: head, index }) => {
    // The match leaves out the opening brace, so this is its index and `rest` begins with it.
    const open = index + head.length
    const rest = source.slice(open, open + LONGEST_DEFINITION)
    return PARAGRAPH_END.test(rest.slice(0, closingDelimiter(rest, 0)))
  })
  return new Set(ends.map(([, name = '']) => name))
}

/** Turns the body of a document into the editor's HTML. */
export class LatexConverter {
  /** `standardiseColor` gives the hash form of a CSS colour name, if it is one. */
  constructor(private readonly standardiseColor: (name: string) => string | undefined) {}

  convert({ source, content }: LatexRoot): string {
    const ownColors = new Set([...source.matchAll(COLOR_DEFINITION)].map(([, name]) => name))
    // After `\definecolor{red}` the name `red` gives undefined, as the CSS colour may differ from
    // the document's.
    const colorOf = (name: string) =>
      ownColors.has(name) ? undefined : this.standardiseColor(name)
    const paragraphEnds = ownParagraphEnds(source)
    const children = convertContent(content, {
      colorOf,
      hasShorthands: hasShorthands(source),
      paragraphEnds,
    })
    const shown = isTooDense(children, source)
      ? [element('p', {}, [environmentSpan(sourceOf(content))])]
      : children
    return serializeHtml({ type: 'root', children: shown })
  }
}
