/** Nobody can tick a box here, so Tab passes it. Its item's words name it. */
export function nameTickBoxes(content: Element): void {
  for (const box of content.querySelectorAll<HTMLInputElement>('input[aria-readonly]')) {
    box.tabIndex = -1
    box.ariaLabel = box.closest('li')?.querySelector('p')?.textContent.trim() || null
  }
}
