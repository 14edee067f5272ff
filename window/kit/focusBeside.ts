/** Leads by an arrow from one of these controls to the next one, or to the one before. */
export function focusBeside(event: KeyboardEvent, selector: string, step: number): void {
  if (event.isComposing) return
  const stops = [...(event.currentTarget as Element).querySelectorAll<HTMLElement>(selector)]
  const next = stops[stops.indexOf(event.target as HTMLElement) + step]
  if (!next) return
  event.preventDefault()
  next.focus()
}
