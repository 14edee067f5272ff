/** A list to choose from counts as one, but its next letter would change what is chosen. */
const WORDS = ':read-write:not([inputmode="none"])'

/** Where whoever has just opened a dialog begins to type. */
export const firstField = (dialog: Element): HTMLElement | undefined =>
  [...dialog.querySelectorAll<HTMLElement>(WORDS)].find((field) => field.checkVisibility())
