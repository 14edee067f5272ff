/*
 * Replaces drawn formulas in a page's tree with empty `inline-tex` spans that carry their TeX. The
 * MathML within a drawing is located first, then its source is taken from an annotation, else from
 * `alttext`, else rebuilt from the elements. A drawing that yields no source stays as it was.
 */
import type { Element, ElementContent, Root } from 'hast'
import { attribute, classesOf, element, isTag, rewriteElements, textOf } from './tree'

/** What pages draw a formula in, once for the eye and once as MathML. */
const DRAWN_TWICE = ['katex', 'mwe-math-element']
const INVISIBLE_OPERATORS = /[\u2061-\u2064]/g

/** Formulas of web pages become those of the editor, which would otherwise read each sign twice. */
export function adoptFormulas(tree: Root): void {
  rewriteElements(tree, (node) => {
    // One that is copied out of an entry brings along how it is drawn there.
    if (/-tex$/.test(attribute(node, 'dataType'))) node.children = []
    // A wrapper is replaced whole, so its visible half goes too. It must be met before the `math`
    // inside it, which could no longer be found once replaced.
    const math = isDrawing(node) ? findMath(node) : isTag(node, 'math') && node
    const tex = math && sourceOf(math)
    if (tex) return element('span', { dataType: 'inline-tex', tex })
  })
}

const isDrawing = (node: Element): boolean =>
  isTag(node, 'mjx-container') || classesOf(node).some((name) => DRAWN_TWICE.includes(name))

function findMath({ children }: Element): Element | undefined {
  for (const child of children) {
    const math = isTag(child, 'math') ? child : child.type === 'element' && findMath(child)
    if (math) return math
  }
  return undefined
}

function sourceOf(math: Element): string {
  return (noted(math) || attribute(math, 'alttext') || texOf(math)).trim()
}

/** The source that some pages keep beside the signs. */
function noted({ children }: Element): string {
  for (const child of children) {
    if (child.type !== 'element') continue
    const isSource = isTag(child, 'annotation') && attribute(child, 'encoding').endsWith('x-tex')
    // Only `semantics` is searched further, not the whole formula.
    const source = isSource ? textOf(child) : isTag(child, 'semantics') && noted(child)
    if (source) return source
  }
  return ''
}

const escaped = (signs: string) =>
  signs
    .replace(INVISIBLE_OPERATORS, '')
    .replace(/[\\{}$&#%_^~]/g, (sign) => SIGNS[sign] ?? `\\${sign}`)

/**
 * Signs that a backslash in front would turn into something else: `\\` is a line break, `\^` and
 * `\~` are accents. The space after a command keeps a following letter out of its name.
 */
const SIGNS: Record<string, string> = {
  '\\': '\\backslash ',
  '^': '\\text{\\textasciicircum}',
  '~': '\\sim ',
}

function texOf(node: ElementContent): string {
  if (node.type !== 'element') return ''
  // Each child is converted once, before the tag is looked at. Converting again in a case would
  // double the work per level.
  const parts = node.children.filter((child) => child.type === 'element').map(texOf)
  const [first = '', second = '', third = ''] = parts
  // TeX applies a script to one sign only, so `ab` squared needs `{ab}^{2}`, while `x` gives
  // `x^{2}`.
  const base = first.length > 1 ? `{${first}}` : first
  switch (node.tagName) {
    case 'mi': {
      const name = escaped(textOf(node).trim())
      // Bare letters would be set as a product of variables, so `sin` becomes
      // `\operatorname{sin}`.
      return /^[a-z]{2,}$/i.test(name) ? `\\operatorname{${name}}` : name
    }
    case 'mn':
    case 'mo':
      return escaped(textOf(node).trim())
    case 'mtext':
      return `\\text{${escaped(textOf(node))}}`
    case 'mspace':
      return '\\ '
    case 'mfrac':
      return `\\frac{${first}}{${second}}`
    case 'msqrt':
      return `\\sqrt{${parts.join('')}}`
    case 'mroot':
      // MathML puts the index after the radicand, TeX before it: children `x`, `3` give
      // `\sqrt[3]{x}`.
      return `\\sqrt[${second}]{${first}}`
    case 'msup':
      return `${base}^{${second}}`
    case 'msub':
    case 'munder':
      return `${base}_{${second}}`
    case 'msubsup':
    case 'munderover':
      return `${base}_{${second}}^{${third}}`
    case 'mover':
      return `\\overset{${second}}{${first}}`
    case 'mtable':
      return `\\begin{matrix}${parts.join(' \\\\ ')}\\end{matrix}`
    case 'mtr':
      return parts.join(' & ')
    case 'annotation':
    case 'annotation-xml':
      return ''
  }
  // Elements without a case of their own, such as `mrow` or `mtd`, pass on their content.
  return parts.join('')
}
