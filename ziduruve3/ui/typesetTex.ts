// Heavy: import it only once a document has a formula.
import katex from 'katex'
import 'katex/dist/katex.min.css'
import { countedMacros } from './countedMacros'

/** Some forty fractions within each other. Thousands of elements would crash the page. */
const MOST_LEVELS = 400
/** Pages of it. Each sign takes some twenty elements, and 100,000 would hold the page for a minute. */
const LONGEST_FORMULA = 10_000
/** That many signs come to fewer, but not as many columns. */
const MOST_ELEMENTS = 50_000
/** Of all formulas that a page draws at once: dozens of pages of nothing else. Later ones stay as their source. */
export const MOST_ELEMENTS_AT_ONCE = 100_000

function isTooDeep(drawn: Element): boolean {
  let level = [...drawn.children]
  for (let depth = 0; depth < MOST_LEVELS; depth++) {
    level = level.flatMap((element) => [...element.children])
  }
  return level.length > 0
}

/** Than a line for each of its signs, in ems: what follows would be out of reach. */
function isTooTall(drawn: Element, tex: string): boolean {
  const struts = [...drawn.querySelectorAll<HTMLElement>('.katex-strut')]
  const height = struts.reduce((sum, { style }) => sum + parseFloat(style.height), 0)
  return height > 100 + tex.length
}

/** A faulty formula shows its error in place, and one that is too long, too deep or too tall its source. */
export function typesetTex(tex: string, target: HTMLElement, displayMode = false): void {
  target.textContent = tex
  if (tex.length > LONGEST_FORMULA) return
  const drawn = document.createElement('span')
  try {
    const macros = countedMacros(LONGEST_FORMULA)
    katex.render(tex, drawn, { displayMode, throwOnError: false, strict: false, macros })
    if (drawn.getElementsByTagName('*').length > MOST_ELEMENTS) return
    if (isTooDeep(drawn) || isTooTall(drawn, tex)) return
    target.replaceChildren(...drawn.childNodes)
  } catch {
    // It was nested too deeply for the typesetter itself, or its macros stand for too much.
  }
}
