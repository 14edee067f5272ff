/** Every list has room for two digits. The viewer ends there, and would cut the first ones of a year. */
export function makeRoomForNumbers(root: HTMLElement): void {
  for (const list of root.querySelectorAll('ol')) {
    const digits = String(list.start + list.childElementCount - 1).length
    if (digits > 2) list.style.paddingInlineStart = `${digits + 2}ch`
  }
}
