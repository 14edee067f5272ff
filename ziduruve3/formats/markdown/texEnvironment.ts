import { matchAt } from './inlineAtoms'

const environment =
  /\\begin\{([a-z]+\*?)\}[^\n]*\n(?:(?![ \t]*\n)[^\n]*\n){0,200}?[ \t]*\\end\{\1\}(?=[ \t]*(?:\n|(?![^])))/iy

/**
 * The lines of LaTeX that begin at `offset`, as others put them among their text. Markdown's escapes
 * would be others in LaTeX, so these lines are read and written as they are.
 */
export function environmentAt(source: string, offset: number): string | undefined {
  return matchAt(environment, source, offset)?.[0]
}
