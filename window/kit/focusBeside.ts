import { isRightToLeft } from '@window/services/i18n'

/** Leads by an arrow from one of these controls to the next one, or to the one before. */
export function focusBeside(event: KeyboardEvent, selector: string, step: number): void {
  if (event.isComposing) return
  const stops = [...(event.currentTarget as Element).querySelectorAll<HTMLElement>(selector)]
  const next = stops[stops.indexOf(event.target as HTMLElement) + step]
  if (!next) return
  event.preventDefault()
  next.focus()
}

/** Does so for any arrow in a row, where the one that points to the next control depends on the language. */
export function followArrow(event: KeyboardEvent, selector: string): void {
  const onward = isRightToLeft.value ? 'ArrowLeft' : 'ArrowRight'
  const back = isRightToLeft.value ? 'ArrowRight' : 'ArrowLeft'
  if (event.ctrlKey || event.altKey || event.metaKey || event.shiftKey) return
  if (['ArrowDown', onward].includes(event.key)) focusBeside(event, selector, 1)
  if (['ArrowUp', back].includes(event.key)) focusBeside(event, selector, -1)
}
