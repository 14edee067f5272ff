/*
 * Shows a number at once or lets it climb to a new value, and hides it some seconds after the last
 * change. Both ways restart the same hiding timer, so a series of bursts keeps the number visible.
 */
import { useRafFn, useTimeoutFn } from '@vueuse/core'
import { reactive, ref } from 'vue'

const SHOWN_MS = 3000
const COUNT_MS = 480

/** The number that the gem button shows for a moment while gems come in. */
export function useGemCount(motion: { reduced: boolean }) {
  const shown = ref<number>()
  const hiding = useTimeoutFn(hide, SHOWN_MS, { immediate: false })
  const counting = useRafFn(step, { immediate: false })
  let count = { from: 0, to: 0, startedAt: 0 }

  function step() {
    const time = Math.min(1, (performance.now() - count.startedAt) / COUNT_MS)
    // The climb slows towards its end: from 80 to 120, half the time gives 80 + 40 × 0.875 = 115.
    shown.value = Math.round(count.from + (count.to - count.from) * (1 - (1 - time) ** 3))
    if (time === 1) counting.pause()
  }

  function hide() {
    counting.pause()
    shown.value = undefined
  }

  function show(value: number) {
    counting.pause()
    shown.value = value
    hiding.start()
  }

  function countGemBalanceTo(to: number) {
    // With no number on show there is nothing to climb from, so the target appears directly.
    if (shown.value === undefined || motion.reduced) return show(to)
    count = { from: shown.value, to, startedAt: performance.now() }
    counting.resume()
    hiding.start()
  }

  return reactive({ shown, show, countGemBalanceTo })
}
