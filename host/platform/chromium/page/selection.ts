/**
 * The host's key gives the page the focus, though its user may be elsewhere. Until they press something,
 * nobody here hears of that: a recording would end, and the lock wait for them to leave again.
 */
function hideFocus(): void {
  const hiding = new AbortController()
  const options = { capture: true, signal: hiding.signal }
  const hasNoFocus = () => false
  const ofWindow = ({ target, isTrusted }: Event) => target === window && isTrusted
  const end = () => {
    hiding.abort()
    if (document.hasFocus === hasNoFocus) Reflect.deleteProperty(document, 'hasFocus')
  }
  const onPress = () => {
    end()
    dispatchEvent(new Event('focus'))
  }
  document.hasFocus = hasNoFocus
  addEventListener('focus', (e) => ofWindow(e) && e.stopImmediatePropagation(), options)
  addEventListener('blur', (e) => ofWindow(e) && end(), options)
  addEventListener('pointerdown', onPress, options)
  addEventListener('keydown', onPress, options)
}

/** In place of what was selected before, which the desktop would go on offering. */
export function selectBlankAtNextKey(): void {
  const selectBlank = (event: Event) => {
    event.stopImmediatePropagation()
    const focused = document.activeElement
    const blank = Object.assign(document.createElement('input'), { value: ' ' })
    document.body.append(blank)
    blank.select()
    blank.remove()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
  addEventListener('keydown', selectBlank, { capture: true, once: true })
  if (!document.hasFocus()) hideFocus()
}
