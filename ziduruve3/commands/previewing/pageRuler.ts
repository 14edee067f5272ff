import type { Element as TreeElement } from 'hast'
import { serializeHtml } from '../../formats/html/tree'
import type { Ruler } from '../../formats/screenplay/print/ruler'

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

/** Lends a ruler that lays elements out in a hidden twin of the page's viewer. */
export function withPageRuler<Result>(printFormat: string, use: (ruler: Ruler) => Result): Result {
  const { dimen1PxInMm, dimen1chYInMm } = convertPxToMm()
  const viewer = document.querySelector<HTMLElement>('.viewer')
  const twin = document.createElement('div')
  twin.className = `fountain print viewOnly viewer measuring ${printFormat}`
  // Out of the flow, so that a measurement never lays out the document that is on show.
  twin.style.cssText = 'position: fixed; top: 0; visibility: hidden; contain: layout style'
  twin.style.fontVariantLigatures = viewer?.style.fontVariantLigatures ?? ''

  function calculateHeight(element: TreeElement): number {
    twin.innerHTML = serializeHtml(element)
    return heightOf(twin) * dimen1PxInMm
  }

  document.body.append(twin)
  try {
    return use({ lineHeight: dimen1chYInMm, calculateHeight })
  } finally {
    twin.remove()
  }
}
