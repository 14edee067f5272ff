let hidesFocus = false

// The browser calls a window's own listeners in the order in which they came, and this one comes first.
addEventListener('focus', (event) => hidesFocus && event.stopImmediatePropagation())

/**
 * The host's key gives the page the focus, though its user may be elsewhere. Until they press something,
 * nobody here hears of that: a recording would end, and the lock wait for them to leave again.
 */
function hideFocus(): void {
  const hiding = new AbortController()
  const end = () => {
    hiding.abort()
    hidesFocus = false
    Reflect.deleteProperty(document, 'hasFocus')
  }
  const onPress = () => {
    end()
    dispatchEvent(new Event('focus'))
  }
  hidesFocus = true
  document.hasFocus = () => false
  addEventListener('blur', end, { signal: hiding.signal })
  for (const press of ['pointerdown', 'keydown']) {
    addEventListener(press, onPress, { capture: true, signal: hiding.signal })
  }
}

/** In place of what was selected before, which the desktop would go on offering. */
export function selectBlankAtHostKey(): void {
  const selectBlank = (event: KeyboardEvent) => {
    // Only the host's key has no name. One of the user's may come first, and end a passcode.
    if (event.key) return
    event.stopImmediatePropagation()
    removeEventListener('keydown', selectBlank, { capture: true })
    const focused = document.activeElement
    const blank = Object.assign(document.createElement('input'), { value: ' ' })
    document.body.append(blank)
    blank.select()
    blank.remove()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
  addEventListener('keydown', selectBlank, { capture: true })
  if (!hidesFocus && !document.hasFocus()) hideFocus()
}
