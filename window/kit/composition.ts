import { promiseTimeout, until } from '@vueuse/core'
import { ref } from 'vue'

/** Whether a dead key or an input method is putting a letter or a word together. */
const composing = ref(false)

/** Listeners for a field that passes the focus on by itself. */
export const composition = {
  // The browser may forget to end a composition that began while the focus moved. Plain letters show it.
  input: (event: Event) =>
    void (composing.value = (event as InputEvent).inputType === 'insertCompositionText'),
  compositionend: () => void (composing.value = false),
  blur: () => void (composing.value = false),
}

/** Before the focus is moved: what is only half put together would be written as it stands. */
export async function composed(): Promise<void> {
  // The keys that came while the page was busy are taken first.
  await promiseTimeout(0)
  await until(composing).toBe(false)
}
