import { clamp, onKeyStroke } from '@vueuse/core'

/** A pointer that moves less than this many pixels has tapped. */
const TAP_DISTANCE = 6
const TAKES_ARROWS = 'input, textarea, select, [contenteditable], [role="textbox"]'

type Canvas = HTMLElement | undefined

export function hasLeft(start: PointerEvent, now: PointerEvent): boolean {
  return Math.hypot(now.clientX - start.clientX, now.clientY - start.clientY) >= TAP_DISTANCE
}

/** Scrolls a canvas by dragging. The capture keeps a pan from ending as a click on a totem. */
export function useCanvasPan(canvasOf: () => Canvas) {
  let press: { event: PointerEvent; scrollLeft: number; moved: boolean } | undefined

  function startCanvasPan(event: PointerEvent) {
    if (event.button !== 0 || !event.isPrimary) return
    press = { event, scrollLeft: canvasOf()?.scrollLeft ?? 0, moved: false }
  }

  function panCanvas(event: PointerEvent) {
    const canvas = canvasOf()
    // A release outside the canvas goes unheard until the pointer is captured.
    if (event.buttons === 0) press = undefined
    if (!canvas || !press || !(press.moved || hasLeft(press.event, event))) return
    press.moved = true
    canvas.setPointerCapture(event.pointerId)
    canvas.scrollLeft = press.scrollLeft - (event.clientX - press.event.clientX)
  }

  function endCanvasPan() {
    press = undefined
  }

  return {
    pointerdown: startCanvasPan,
    pointermove: panCanvas,
    pointerup: endCanvasPan,
    pointercancel: endCanvasPan,
  }
}

/** Counted from 1. */
export function currentSection(canvas: HTMLElement, sectionCount: number): number {
  const range = canvas.scrollWidth - canvas.clientWidth
  const fraction = range > 0 ? canvas.scrollLeft / range : 0.5
  return clamp(Math.round(fraction * (sectionCount - 1)) + 1, 1, sectionCount)
}

export function scrollToStageSection(canvas: Canvas, section: number, sectionCount: number) {
  if (!canvas || section < 1 || section > sectionCount) return
  canvas.scrollTo({
    left: ((section - 1) / (sectionCount - 1)) * (canvas.scrollWidth - canvas.clientWidth),
    behavior: matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : 'smooth',
  })
}

/** The left and right arrow keys move the canvas by a section, while `canvasOf` gives one. */
export function useSectionKeys(canvasOf: () => Canvas, sectionCount: () => number) {
  function onStageKey(event: KeyboardEvent) {
    if (event.metaKey || event.ctrlKey || event.altKey || event.defaultPrevented) return
    if (event.target instanceof Element && event.target.closest(TAKES_ARROWS)) return
    const canvas = canvasOf()
    if (!canvas) return
    event.preventDefault()
    const step = event.key === 'ArrowLeft' ? -1 : 1
    scrollToStageSection(canvas, currentSection(canvas, sectionCount()) + step, sectionCount())
  }

  onKeyStroke(['ArrowLeft', 'ArrowRight'], onStageKey)
}

export function findItem(canvas: Canvas, instanceId?: string): HTMLElement | undefined {
  return canvas?.querySelector<HTMLElement>(`[data-instance-id="${instanceId}"]`) ?? undefined
}
