/** With large type, a bar of buttons is wider than the window, and most mice have only one wheel. */
export function scrollSideways({ currentTarget, deltaX, deltaY, ctrlKey }: WheelEvent): void {
  if (deltaX || ctrlKey) return
  const bar = currentTarget as Element
  const isRtl = getComputedStyle(bar).direction === 'rtl'
  bar.scrollLeft += isRtl ? -deltaY : deltaY
}
