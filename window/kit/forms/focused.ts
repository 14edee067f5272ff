import type { Directive } from 'vue'

/**
 * Whoever opens a form types at once. The kit's `autofocus` waits for two pictures and 50 ms more, which
 * takes the first letter of a tag and the first digit of a date.
 */
export const focused: Directive<HTMLElement, boolean | undefined> = {
  mounted(field, { value = true }) {
    if (value) (field.querySelector<HTMLElement>('input, textarea') ?? field).focus()
  },
}
