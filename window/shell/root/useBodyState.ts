import { useMainStore } from '@window/services/mainStore'
import { watchEffect } from 'vue'

/** Tells the style sheets whether the window has the focus, and how high its system bar is. */
export function useBodyState(isFocused: () => boolean): void {
  const store = useMainStore()
  watchEffect(() => {
    const { classList, style } = document.body
    classList.toggle('windowFocusStateActive', isFocused())
    classList.toggle('windowFocusStateInactive', !isFocused())
    style.setProperty(
      '--status-bar-height',
      store.drawsSystemBar ? 'var(--system-bar-height)' : '0px',
    )
  })
}
