import { useEventListener } from '@vueuse/core'

const LIST = '.v-menu.v-overlay--active > .v-overlay__content .v-list:not([role="listbox"])'
const OPENER = '[aria-haspopup="menu"][aria-expanded="true"]'

/**
 * Tab leads into an open menu, and closes it as Escape does. The kit would lead to the page behind, even
 * behind a dialog, where the next words are lost.
 */
export function useMenuTab(): void {
  useEventListener(
    window,
    'keydown',
    (event) => {
      const { activeElement } = document
      const list = [...document.querySelectorAll<HTMLElement>(LIST)].at(-1)
      if (event.key !== 'Tab' || !activeElement || !list) return
      const isInside = list.contains(activeElement)
      if (!isInside && !activeElement.matches(OPENER)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      if (!isInside) list.focus()
      else
        activeElement.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
    },
    { capture: true },
  )
}
