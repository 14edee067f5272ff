/*
 * Scrolls the page so that the caret stays at a chosen line. followCaret scrolls at once and again
 * after 200 and 600 ms, unless a mouse is at work. Pointer, wheel and key events cancel scrolls
 * that are still waiting, so the page doesn't move against the user.
 */
import { type Editor, isTextSelection } from '@tiptap/core'
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { nextTick, type Ref } from 'vue'
import type { ScrollMode } from '@shared/frames/editor'
import { useDragging } from './useDragging'
import { type PageLayout, visibleHeight } from './usePageLayout'

const SECOND_CLICK_MS = 500

const SCROLL_MODES: readonly ScrollMode[] = ['', 'padding', 'typewriter']

/** Keeps the line being written above the bottom reserve, or in the middle of the page. */
export function useCaretScrolling(editor: Ref<Editor | undefined>, layout: PageLayout) {
  const { settings } = layout

  function selectionChanged(smooth: boolean) {
    if (!editor.value?.isEditable || !settings.scrollMode) return
    const { view, state } = editor.value
    if (!isTextSelection(state.selection) || !state.selection.empty) return

    const y = view.coordsAtPos(state.selection.from).top
    const isTypewriter = settings.scrollMode === 'typewriter'
    const line = isTypewriter ? visibleHeight() / 2 : visibleHeight() - layout.bottomReserve.value
    // In padding mode a caret above the line is left alone, while typewriter mode pulls it back
    // from both sides.
    if (!y || Math.abs(y - line) < 1 || (y < line && !isTypewriter)) return

    const scroller = view.dom.closest('.scroller')
    // With the page scrolled to 300, a caret at 700 and the line at 500, the new place is 500.
    const top = (scroller?.scrollTop ?? 0) + y - line
    scroller?.scrollTo({ top, behavior: smooth ? 'smooth' : 'instant' })
  }

  // An on-screen keyboard or a change of padding is still moving the page at first.
  const settling = [200, 600].map((delay) =>
    useTimeoutFn(() => selectionChanged(true), delay, { immediate: false }),
  )
  const settle = () => settling.forEach(({ start }) => start())

  /** Under a mouse the page stays still, or a second click would meet another word. */
  let isPointing = false
  const { leadsPage } = useDragging(editor)
  // The hold outlasts the release of the button by this time, long enough for a double click.
  const release = useTimeoutFn(() => (isPointing = false), SECOND_CLICK_MS, { immediate: false })
  useEventListener(window, 'pointerup', release.start, true)
  useEventListener(
    window,
    ['pointerdown', 'wheel', 'keydown'],
    (event) => {
      // A key or the wheel ends the hold at once, so typing right after a click scrolls again.
      isPointing = event instanceof PointerEvent && event.pointerType === 'mouse'
      for (const { stop } of [release, ...settling]) stop()
    },
    { capture: true, passive: true },
  )

  return {
    holdsStill: () => isPointing && !leadsPage(),
    followCaret() {
      if (isPointing) return
      selectionChanged(true)
      settle()
    },
    changeScrollMode(mode: string) {
      settings.editable = true
      // An unknown mode leaves the current one in force.
      settings.scrollMode = SCROLL_MODES.find((known) => known === mode) ?? settings.scrollMode
      // The first scroll waits until Vue has applied the new settings to the page.
      void nextTick(() => selectionChanged(false))
      settle()
    },
  }
}
