import { beginsRightToLeft } from '../../formats/textDirection'
import type { Inline } from '../model'

/** The direction of a paragraph; `dir` is that of the nearest element that has one. */
export function isRightToLeft(inlines: Inline[], dir: string): boolean | undefined {
  if (dir === 'rtl' || dir === 'ltr') return dir === 'rtl' || undefined
  const texts = inlines.map((inline) => (inline.kind === 'text' ? inline.text : ' '))
  return beginsRightToLeft(texts.join('')) || undefined
}
