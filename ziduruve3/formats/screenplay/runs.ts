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
