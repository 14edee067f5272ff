/*
 * Keeps the current day in a ref that a check each minute replaces only when the day key changes.
 */
import { useIntervalFn } from '@vueuse/core'
import { shallowRef } from 'vue'
import { dayKey, dayOfDate } from './dateLabels'

/** The window may stay open past midnight. */
export function useToday() {
  const today = shallowRef(dayOfDate(new Date()))
  useIntervalFn(() => {
    const now = dayOfDate(new Date())
    if (dayKey(now) !== dayKey(today.value)) today.value = now
  }, 60_000)
  return today
}
