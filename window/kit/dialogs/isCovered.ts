/** Whether a menu or another dialog lies over the one that an element is in. */
export function isCovered(element?: Element | null): boolean {
  const layers = document.querySelectorAll(':is(.v-dialog, .v-menu).v-overlay--active')
  return ![...layers].at(-1)?.contains(element ?? null)
}
