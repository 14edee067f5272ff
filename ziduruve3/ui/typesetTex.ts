// Heavy: import it only once a document has a formula.
import katex from 'katex'
import 'katex/dist/katex.min.css'

/** A faulty formula shows its error in place. */
export function typesetTex(tex: string, target: HTMLElement, displayMode = false): void {
  katex.render(tex, target, { displayMode, throwOnError: false, strict: false })
}
