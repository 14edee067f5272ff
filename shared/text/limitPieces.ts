import { escapeHtml } from '../html/escapeHtml'

/** To a parser and a browser each is a block or a mark of its own, and costs far more than a word. */
const MARKS = /^[ \t]*(?:[-+]|\d+[.)])|[#*_~`|[<$!>]+/g
const FENCE = /^ {0,3}(`{3,}(?!.*`)|~{3,})/

const MOST_PIECES = 10_000
/** A year of notes may hold more, but has words between them. */
const CHARACTERS_PER_PIECE = 5

interface Limited {
  /** What is to be drawn. */
  markdown: string
  /** The HTML of a block that shows the others as their source. */
  rest: string
}

/**
 * A text of hardly anything but marks and line ends would keep the window busy for many seconds.
 * Only for what is shown: an editor would store the source as the text.
 */
export function limitPieces(markdown: string): Limited {
  const lines = markdown.split('\n')
  let pieces = 0
  let drawnLines = 0
  let fence = ''
  for (const line of lines) {
    const [, marker = ''] = FENCE.exec(line) ?? []
    // Lines of code are cheap.
    if (!fence) pieces += 1 + (line.match(MARKS)?.length ?? 0)
    if (!fence) fence = marker
    else if (marker.startsWith(fence)) fence = ''
    if (pieces <= MOST_PIECES) drawnLines++
  }
  if (pieces <= MOST_PIECES || pieces * CHARACTERS_PER_PIECE < markdown.length) {
    return { markdown, rest: '' }
  }
  const source = lines.slice(drawnLines).join('\n')
  return {
    markdown: lines.slice(0, drawnLines).join('\n'),
    rest: `<pre><code>${escapeHtml(source)}</code></pre>`,
  }
}
