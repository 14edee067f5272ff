import type { Directive } from 'vue'

/**
 * Whoever opens a form types at once. The kit's `autofocus` waits for two pictures and 50 ms more, which
 * takes the first letter of a tag and the first digit of a date. With `.selected`, it replaces the name there.
 */
export const focused: Directive<HTMLElement, boolean | undefined, 'selected'> = {
  mounted(field, { value = true, modifiers }) {
    const text = field.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea')
    if (value) (text ?? field).focus()
    if (modifiers.selected) text?.select()
  },
}
