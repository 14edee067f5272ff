import { useIntervalFn } from '@vueuse/core'
import { bridge } from '@window/services/host/bridge'
import { ref } from 'vue'

const POLL_MS = 75

/** Asks the host where the cursor is, because a region that drags the window gets no hover. */
export function useAppBarHover(element: () => Element | undefined) {
  const isOver = ref(false)
  let inFlight = false

  async function pollCursorOverAppBar(): Promise<void> {
    const target = element()
    if (inFlight || !target) return
    inFlight = true
    const point = await bridge
      .invoke('renderer->main:getCursorContentPoint', undefined)
      .catch(() => null)
    inFlight = false
    const { left, right, top, bottom } = target.getBoundingClientRect()
    isOver.value =
      !!point && point.x >= left && point.x <= right && point.y >= top && point.y <= bottom
  }

  useIntervalFn(() => void pollCursorOverAppBar(), POLL_MS)
  return isOver
}
