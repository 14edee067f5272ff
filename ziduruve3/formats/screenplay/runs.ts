import { TextNode, type Emphasis, type InlineNode, type TitlePageRun } from './syntaxTree'

export const EMPHASES = ['isBold', 'isItalic', 'isUnderline'] as const

/** The text of the runs, without their notes. */
export function textOf(runs: InlineNode[]): string {
  return runs.map((run) => (run.type === 'text' ? run.value : '')).join('')
}

export function withoutNotes(runs: InlineNode[]): TextNode[] {
  return runs.filter((run) => run.type === 'text')
}

export function withoutEmphasis(runs: InlineNode[]): InlineNode[] {
  return runs.map((run) => (run.type === 'text' ? new TextNode(run.value) : run))
}

function sameEmphasis(a: Emphasis, b: Emphasis): boolean {
  return EMPHASES.every((flag) => a[flag] === b[flag])
}

/** Drops empty runs and joins neighbours that look alike, so that equal text has equal runs. */
export function mergeRuns(runs: InlineNode[]): InlineNode[] {
  const merged: InlineNode[] = []
  for (const run of runs) {
    const last = merged.at(-1)
    if (run.type === 'text' && last?.type === 'text' && sameEmphasis(last, run)) {
      merged[merged.length - 1] = new TextNode(last.value + run.value, run)
    } else if (run.type === 'note' || run.value !== '') {
      merged.push(run)
    }
  }
  return merged
}

const isBlank = (run?: InlineNode) => run?.type === 'text' && run.value.trim() === ''

/**
 * Leaves a blank at the edge of an emphasis out of it: other programs show a marker inside of which there is one.
 * "2 * 3 * 4", where another is on the outside, only looks like an emphasis.
 */
export function withPlainEdges(runs: InlineNode[]): InlineNode[] {
  const pieces = runs.flatMap((run): InlineNode[] => {
    if (run.type === 'note') return [run]
    const words = run.value.split(/(\s+)/).filter((text) => text !== '')
    return words.map((text) => new TextNode(text, run))
  })
  const settled = pieces.map((piece, index) => {
    const neighbours = [pieces[index - 1], pieces[index + 1]]
    if (piece.type === 'note' || !isBlank(piece) || neighbours.some(isBlank)) return piece
    const flags = EMPHASES.map((flag) => {
      const goesOn = neighbours.every((run) => run?.type === 'note' || run?.[flag])
      return [flag, piece[flag] && goesOn] as const
    })
    return new TextNode(piece.value, Object.fromEntries(flags))
  })
  return mergeRuns(settled)
}

function rewrite(run: InlineNode, change: (text: string) => string): InlineNode {
  return run.type === 'text' ? new TextNode(change(run.value), run) : run
}

export function rewriteText(runs: InlineNode[], change: (text: string) => string): InlineNode[] {
  return runs.map((run) => rewrite(run, change))
}

const isVisible = (run: InlineNode) => run.type === 'note' || run.value.trim() !== ''

export function trimRunsEnd(runs: InlineNode[]): InlineNode[] {
  const last = runs.findLastIndex(isVisible)
  return runs
    .slice(0, last + 1)
    .map((run, index) => (index === last ? rewrite(run, (text) => text.trimEnd()) : run))
}

export function trimRuns(runs: InlineNode[]): InlineNode[] {
  const kept = trimRunsEnd(runs)
  return kept
    .slice(kept.findIndex(isVisible))
    .map((run, index) => (index === 0 ? rewrite(run, (text) => text.trimStart()) : run))
}

/** Cuts runs into lines at every title-page line break and at every line feed inside a text. */
export function splitLines(runs: TitlePageRun[]): InlineNode[][] {
  let line: InlineNode[] = []
  const lines = [line]
  const startLine = () => lines.push((line = []))
  for (const run of runs) {
    if (run.type === 'titlePageLineBreak') startLine()
    else if (run.type === 'note') line.push(run)
    else {
      run.value.split('\n').forEach((text, index) => {
        if (index > 0) startLine()
        line.push(new TextNode(text, run))
      })
    }
  }
  return lines
}
