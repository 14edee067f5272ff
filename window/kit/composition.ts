import { promiseTimeout, until, useTimeoutFn } from '@vueuse/core'
import { ref } from 'vue'

/** After a letter that came at least this long after the key before, the next is not yet on its way. */
const UNHURRIED_MS = 80
/** After this long without a key, the hands rest. */
const REST_MS = 300

/** Whether a dead key or an input method is putting a letter or a word together. */
const composing = ref(false)
const hands = useTimeoutFn(() => {}, REST_MS, { immediate: false })
const unhurriedLetters = ref(0)
let hurried = false
let lastKey = -Infinity

/** Listeners for a field that passes the focus on by itself. */
export const composition = {
  keydown({ timeStamp }: KeyboardEvent): void {
    hurried = timeStamp - lastKey < UNHURRIED_MS
    lastKey = timeStamp
    hands.start()
  },
  input(event: Event): void {
    // The browser may forget to end a composition that began while the focus moved. Plain letters show it.
    composing.value = (event as InputEvent).inputType === 'insertCompositionText'
    if (!composing.value && !hurried) unhurriedLetters.value++
  },
  compositionend: () => void (composing.value = false),
  blur: () => void (composing.value = false),
}

/**
 * Waits until the focus can be moved, which has to follow at once: the browser gives up a letter or word that is
 * half put together, and one that is begun before it has heard of the move.
 */
export async function composed(): Promise<void> {
  // The keys that came while the page was busy are taken first.
  await promiseTimeout(0)
  const before = unhurriedLetters.value
  const rests = () => !composing.value && !hands.isPending.value
  await until(() => rests() || unhurriedLetters.value > before).toBe(true)
}
