/*
 * Gives animated totems a shared clock in seconds, which ticks only while some furniture has a
 * frame rate and the user has not asked for reduced motion.
 */
import { useIntervalFn, usePreferredReducedMotion } from '@vueuse/core'
import { computed, reactive, ref, watchEffect } from 'vue'
import type { Room } from './useRoom'

/**
 * Four ticks a second: a totem at 8 fps moves on two frames with each.
 */
const TICK_MS = 250

/** Whether things may move, and the one clock by which all animated totems change frames. */
export function useRoomMotion(room: Room) {
  const preference = usePreferredReducedMotion()
  const reduced = computed(() => preference.value === 'reduce')
  const startedAt = performance.now()
  const seconds = ref(0)

  const { pause, resume } = useIntervalFn(
    () => (seconds.value = (performance.now() - startedAt) / 1000),
    TICK_MS,
  )
  const ticking = computed(() => !reduced.value && room.furniture.some(({ totem }) => totem.fps))
  watchEffect(() => (ticking.value ? resume() : pause()))

  return reactive({ reduced, clock: computed(() => (reduced.value ? undefined : seconds.value)) })
}
