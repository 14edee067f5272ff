/** In place of what was selected before, which the desktop would go on offering. */
export function selectBlankAtNextKey(): void {
  const selectBlank = () => {
    const focused = document.activeElement
    const blank = Object.assign(document.createElement('input'), { value: ' ' })
    document.body.append(blank)
    blank.select()
    blank.remove()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
  addEventListener('keydown', selectBlank, { capture: true, once: true })
}
