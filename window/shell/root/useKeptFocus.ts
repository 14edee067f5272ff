import { useEventListener, useMutationObserver } from '@vueuse/core'

/** Enough for a menu in a dialog over a dialog over a page, with every field that was passed. */
const REMEMBERED = 60

/** With the focus behind an open dialog, the user would type into what the dialog covers. */
function isCovered(element: HTMLElement): boolean {
  const dialog = [...document.querySelectorAll('.v-dialog.v-overlay--active')].at(-1)
  const position = dialog?.compareDocumentPosition(element) ?? 0
  return Boolean(position & Node.DOCUMENT_POSITION_PRECEDING)
}

const takesFocus = (element: HTMLElement) =>
  element.isConnected &&
  !element.closest('[inert]') &&
  !isCovered(element) &&
  // With the focus, the search field would open the search page.
  !element.matches('[role="search"]:not(.searching) *') &&
  !element.matches(':disabled') &&
  element.checkVisibility({ visibilityProperty: true })

/**
 * Gives the focus back when the element that has it goes, as it does when a menu or dialog closes
 * or the window is unlocked. Otherwise it would fall to the page's start, far from the user's place.
 */
export function useKeptFocus(): void {
  const visited = new Set<HTMLElement>()

  function remember(): void {
    const { activeElement, body } = document
    if (!(activeElement instanceof HTMLElement) || activeElement === body) return
    visited.delete(activeElement)
    visited.add(activeElement)
    const [oldest] = visited
    if (oldest && visited.size > REMEMBERED) visited.delete(oldest)
  }

  useEventListener(document, 'focusin', remember)
  // The focus that moves into a frame by itself is only missed by the window.
  useEventListener(window, 'blur', remember)

  const restore = () => [...visited].findLast(takesFocus)?.focus({ preventScroll: true })

  function leaveInert(): void {
    if (document.activeElement?.closest('[inert]')) restore()
  }
  // What closes still has the focus, and swallows the keys, until the next picture.
  useMutationObserver(document.body, leaveInert, { subtree: true, attributeFilter: ['inert'] })

  function giveBack(lost: HTMLElement): void {
    // Whatever closes a dialog may have a better place for the focus.
    requestAnimationFrame(() => {
      if (document.activeElement === document.body && !takesFocus(lost)) restore()
    })
  }

  useEventListener(document, 'focusout', ({ target, relatedTarget }) => {
    if (!relatedTarget && target instanceof HTMLElement) giveBack(target)
  })
  // Nor does the document hear of the focus that leaves a frame's text.
  useEventListener(window, 'focus', () => {
    const last = [...visited].at(-1)
    if (last instanceof HTMLIFrameElement) giveBack(last)
  })
}
