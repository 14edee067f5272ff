import type { Directive } from 'vue'

const textOf = (field: HTMLElement) =>
  field.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea')

const focus = (field: HTMLElement) => (textOf(field) ?? field).focus()

/**
 * Whoever opens a form types at once. The kit's `autofocus` waits for two pictures and 50 ms more, which
 * takes the first letter of a tag and the first digit of a date. With `.selected`, it replaces the name there.
 */
export const focused: Directive<HTMLElement, boolean | undefined, 'selected'> = {
  mounted(field, { value = true, modifiers }) {
    field.toggleAttribute('data-first', value)
    if (value) focus(field)
    if (modifiers.selected) textOf(field)?.select()
  },
  updated: (field, { value = true }) => void field.toggleAttribute('data-first', value),
}

/** For a menu that is asked for again while it closes, and is not built anew. */
export function focusFirst(menu: Element): void {
  const field = menu.querySelector<HTMLElement>('[data-first]')
  if (field) focus(field)
}
