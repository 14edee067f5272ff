/*
 * Keeps two reactive objects, the host's settings and the measured viewport, and derives the
 * page's styles from them. Resize events and the host's manual adjustment feed the viewport, while
 * the settings are written directly by whoever holds them. Call it inside a component or effect
 * scope, whose end removes the resize listener.
 */
import { computed, type CSSProperties, onScopeDispose, reactive, watchEffect } from 'vue'
import type { ScrollMode } from '@shared/frames/editor'

const FALLBACK_FONTS = 'Helvetica, monospace, sans-serif'

/** How far the "padding" mode keeps the line being written from the bottom, in pixels. */
const paddingPointFromBottom = 156

export const visibleHeight = () => window.visualViewport?.height ?? window.innerHeight

/** What the host has configured of the text and its surroundings, and the styles that follow. */
export function usePageLayout() {
  const settings = reactive({
    editable: true,
    scrollMode: '' as ScrollMode,
    nightVision: false,
    wantsBottom: false,
    showScroll: false,
    baseFontSize: 16,
    fontSize: 'm',
    fontFamily: '',
    lineHeight: 1.15,
    lineWidth: 80,
    ligatures: false,
  })
  const viewport = reactive({
    tracksKeyboard: false,
    viewportHeight: window.innerHeight,
    manuallyAdjustedHeightPx: 0,
    manuallyAdjustedOffsetPx: 0,
  })

  // Window height is not reactive, so it is copied here. With 800 pixels in the window and 500
  // visible above the keyboard, tracking gives a height of 500 and an edge of 300; without
  // tracking it is 800 and 0.
  function measureViewport() {
    viewport.viewportHeight = viewport.tracksKeyboard ? visibleHeight() : window.innerHeight
    viewport.manuallyAdjustedHeightPx = window.innerHeight - viewport.viewportHeight
  }
  const resizing = window.visualViewport ?? window
  resizing.addEventListener('resize', measureViewport)
  onScopeDispose(() => resizing.removeEventListener('resize', measureViewport))

  /** `offset` is room for the host's own bars, on top of the on-screen keyboard's. */
  function handleManuallyAdjustedHeight(enabled: boolean, offset: number) {
    // Set before measuring, which reads it to choose between the two heights.
    viewport.tracksKeyboard = enabled
    viewport.manuallyAdjustedOffsetPx = enabled ? offset : 0
    measureViewport()
  }

  /** With large type in a small window, the whole reserve would leave no room for the lines above. */
  const bottomReserve = computed(
    () =>
      Math.min(paddingPointFromBottom, viewport.viewportHeight / 3) +
      viewport.manuallyAdjustedOffsetPx,
  )
  const isTypewriter = computed(() => settings.editable && settings.scrollMode === 'typewriter')
  const keyboardEdge = computed(() => `${viewport.manuallyAdjustedHeightPx}px !important`)

  function spacing(): CSSProperties {
    const offset = viewport.manuallyAdjustedOffsetPx
    // Comes first, so a page that is only read ignores the scroll modes.
    if (!settings.editable) {
      const edge = offset ? 'env(safe-area-inset-bottom) !important' : keyboardEdge.value
      return { paddingBottom: `${offset}px`, bottom: edge, cursor: 'default' }
    }
    // A viewport of 800 with an offset of 40 reserves 156 + 40 = 196 pixels; one of 300 reserves
    // 100 + 40 = 140.
    if (settings.scrollMode === 'padding') return { paddingBottom: `${bottomReserve.value}px` }
    // Half a viewport above and below lets even the first and last lines reach the middle.
    const half = `${viewport.viewportHeight / 2}px`
    return isTypewriter.value ? { paddingTop: half, paddingBottom: half } : {}
  }

  // The spacing is spread last so that it overrides the zero paddings and the bottom edge. An
  // empty font family is filtered out, as a leading comma would make the whole declaration
  // invalid.
  const editorWrapperStyle = computed<CSSProperties>(() => ({
    paddingTop: '0px',
    paddingBottom: '0px',
    fontFamily: [settings.fontFamily, FALLBACK_FONTS].filter(Boolean).join(', '),
    lineHeight: settings.lineHeight,
    fontVariantLigatures: settings.ligatures ? 'normal' : 'none',
    bottom: keyboardEdge.value,
    ...spacing(),
  }))

  watchEffect(() => {
    // A size or width of 0 counts as not set and gives the default.
    document.body.style.fontSize = `${settings.baseFontSize || 16}px`
    const width = `${settings.lineWidth || 80}ch`
    document.documentElement.style.setProperty('--max-char-for-width', width)
  })

  // Settings are handed out as the reactive object itself: copying single fields out of it would
  // cut them off from the styles.
  return {
    settings,
    bottomReserve,
    isTypewriter,
    editorWrapperStyle,
    fontSizeClass: computed(() => `font-${settings.fontSize}`),
    bottomStyle: computed(() => ({ display: settings.wantsBottom ? 'block' : 'none' })),
    typewriterScrimStyle: computed(() => ({
      display: isTypewriter.value ? 'block' : 'none',
      bottom: keyboardEdge.value,
    })),
    handleManuallyAdjustedHeight,
  }
}

export type PageLayout = ReturnType<typeof usePageLayout>
