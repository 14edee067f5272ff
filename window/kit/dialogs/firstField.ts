/** Where whoever has just opened a dialog begins to type. */
export const firstField = (dialog: Element): HTMLElement | undefined =>
  [...dialog.querySelectorAll<HTMLElement>(':read-write')].find((field) => field.checkVisibility())
