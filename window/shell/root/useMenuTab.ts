import { useEventListener } from '@vueuse/core'
import { isCovered } from '@window/kit/dialogs/isCovered'

const MENU = '.v-menu.v-overlay--active > .v-overlay__content'
const LIST = `${MENU} .v-list:not([role="listbox"])`
const OPENER = '[aria-haspopup="menu"][aria-expanded="true"]'
/** A calendar's days, months and years share one stop, the last. The kit looks for it at the one before. */
const DATE = `${MENU} .v-date-picker [tabindex="-1"]`

const last = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)].at(-1)

/** The browser goes on from there, to the first control. The kit would come by the next one behind. */
function goInto(menu?: HTMLElement): void {
  if (!menu) return
  menu.tabIndex = -1
  menu.focus({ preventScroll: true })
}

const close = (from: Element) =>
  from.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))

/**
 * Tab leads into an open menu, and closes it as Escape does. The kit would lead to the page behind, even
 * behind a dialog, where the next words are lost. From elsewhere, it closes one that opened by
 * itself, and goes on: the focus could come to lie beneath it.
 */
export function useMenuTab(): void {
  useEventListener(
    window,
    'keydown',
    (event) => {
      const { activeElement } = document
      if (event.key !== 'Tab' || !activeElement) return
      const isAtOpener = activeElement.matches(OPENER)
      const list = last(LIST)
      const goesRound = isAtOpener || activeElement.matches(DATE)
      if (!list && goesRound && !event.shiftKey) return goInto(last(MENU))
      if (!list || isCovered(list)) return
      const isInside = list.contains(activeElement)
      if (isInside || isAtOpener) {
        event.preventDefault()
        event.stopImmediatePropagation()
      }
      if (isAtOpener && !isInside) list.focus()
      else close(activeElement)
    },
    { capture: true },
  )
}
