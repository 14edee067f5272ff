import type { Element as TreeElement } from 'hast'
import { serializeHtml } from '../../formats/html/tree'
import type { Ruler } from '../../formats/screenplay/print/ruler'
import { partTurningParagraphs } from '../../ui/partTurningParagraphs'

const FACES = ['normal', 'bold', 'italic', 'bold italic']

/** Browsers fetch a face, and each alphabet of it, only once they meet it: too late to measure. */
export async function loadPageFonts(text: string): Promise<void> {
  const { fontFamily } = getComputedStyle(document.body)
  const characters = [...new Set(`0${text}${text.toUpperCase()}`)].join('')
  // A font that fails to load is replaced on the page just as it is while measuring.
  await Promise.allSettled(
    FACES.map((face) => document.fonts.load(`${face} 12pt ${fontFamily}`, characters)),
  )
}

const heightOf = (element: Element | null) => element?.getBoundingClientRect().height ?? 0

function convertPxToMm(): { dimen1PxInMm: number; dimen1chYInMm: number } {
  const sizer = document.body.appendChild(document.createElement('div'))
  sizer.className = 'sizer'
  sizer.innerHTML = '<div class="a"></div><span class="b">0</span>'
  const centimetre = heightOf(sizer.firstElementChild)
  const line = heightOf(sizer.lastElementChild)
  sizer.remove()
  if (!centimetre || !line) throw new Error('Dimension cannot be undefined.')
  return { dimen1PxInMm: 10 / centimetre, dimen1chYInMm: (10 * line) / centimetre }
}

/**
 * Lends a ruler that lays elements out in hidden twins of the page's viewer. One layout for each would take seconds
 * in all, so `print` runs twice: at first it only tells what it will measure, and that is then laid out at once.
 */
export function withPageRuler<Result>(
  printFormat: string,
  print: (ruler: Ruler) => Result,
): Result {
  const { dimen1PxInMm, dimen1chYInMm: lineHeight } = convertPxToMm()
  const viewer = document.querySelector<HTMLElement>('.viewer')
  const emptyTwin = document.createElement('div')
  emptyTwin.className = `fountain print viewOnly viewer measuring ${printFormat}`
  // Out of the flow, so that a measurement never lays out the document that is on show.
  emptyTwin.style.cssText = 'position: fixed; top: 0; visibility: hidden; contain: layout style'
  emptyTwin.style.fontVariantLigatures = viewer?.style.fontVariantLigatures ?? ''

  function measure(elements: Iterable<TreeElement>): number[] {
    const twins = document.createElement('div')
    for (const element of elements) {
      const twin = emptyTwin.cloneNode() as Element
      twin.innerHTML = serializeHtml(element)
      partTurningParagraphs(twin)
      twins.append(twin)
    }
    document.body.append(twins)
    const heights = Array.from(twins.children, (twin) => heightOf(twin) * dimen1PxInMm)
    twins.remove()
    return heights
  }

  const expected = new Map<string, TreeElement>()
  print({
    lineHeight,
    calculateHeight(element) {
      expected.set(JSON.stringify(element), element)
      return 0
    },
  })
  const measured = measure(expected.values())
  const heights = new Map([...expected.keys()].map((key, index) => [key, measured[index]]))
  return print({
    lineHeight,
    // Which cues the pages begin with is only known now.
    calculateHeight: (element) => heights.get(JSON.stringify(element)) ?? measure([element])[0]!,
  })
}
