import type { Inline } from '../model'

/** Hebrew, Arabic and their neighbours, with their presentation forms. */
const RIGHT_TO_LEFT = '\\u0590-\\u08FF\\uFB1D-\\uFDFF\\uFE70-\\uFEFC'
const BEGINS_RIGHT_TO_LEFT = new RegExp(`^\\P{L}*[${RIGHT_TO_LEFT}]`, 'u')

/** As a browser decides where nothing else is said: by the first letter. */
export function beginsRightToLeft(text: string): boolean {
  return BEGINS_RIGHT_TO_LEFT.test(text)
}

/** The direction of a paragraph; `dir` is that of the nearest element that has one. */
export function isRightToLeft(inlines: Inline[], dir: string): boolean | undefined {
  if (dir === 'rtl' || dir === 'ltr') return dir === 'rtl' || undefined
  const texts = inlines.map((inline) => (inline.kind === 'text' ? inline.text : ' '))
  return beginsRightToLeft(texts.join('')) || undefined
}
