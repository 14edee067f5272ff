import { type Editor, isTextSelection } from '@tiptap/core'
import { nextTick, type Ref } from 'vue'
import type { ScrollMode } from '@shared/frames/editor'
import { useDebounce } from './debounce'
import { type PageLayout, visibleHeight } from './usePageLayout'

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
    if (!y || Math.abs(y - line) < 1 || (y < line && !isTypewriter)) return

    const scroller = view.dom.closest('.scroller')
    const top = (scroller?.scrollTop ?? 0) + y - line
    scroller?.scrollTo({ top, behavior: smooth ? 'smooth' : 'instant' })
  }

  // An on-screen keyboard or a change of padding is still moving the page at first.
  const settleSoon = useDebounce(() => selectionChanged(true), 200)
  const settleLate = useDebounce(() => selectionChanged(true), 600)

  return {
    followCaret() {
      selectionChanged(true)
      settleSoon()
      settleLate()
    },
    changeScrollMode(mode: string) {
      settings.editable = true
      settings.scrollMode = SCROLL_MODES.find((known) => known === mode) ?? settings.scrollMode
      void nextTick(() => selectionChanged(false))
      settleLate()
    },
  }
}
