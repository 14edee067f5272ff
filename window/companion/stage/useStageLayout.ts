/*
 * Turns the sizes of registered elements into reactive styles, and scrolls the canvas so that the
 * same fraction of the room stays under the mascot. A change of size or input requests a
 * measurement, which computes the layout and requests a recentring, which in turn requests the
 * release of the scroll guard. The user's own scrolling runs the other way: it updates the
 * fraction that the next recentring restores.
 */
import { clamp, useEventListener, useResizeObserver } from '@vueuse/core'
import { isRightToLeft } from '@window/services/i18n'
import { computed, reactive, ref, shallowReactive, shallowRef, watch } from 'vue'
import type { CompanionEvents } from '../core/events'
import { useFrameRequest } from '../core/useFrameRequest'
import {
  computeStageLayout,
  stageLayoutStyle,
  stageStyle,
  UNMEASURED,
  type Floors,
  type Measurements,
} from './geometry'

/** Less than the compact composer's height, since it may cover the floor before the mascot. */
const COMPACT_COMPOSER_ROOM = 96

type ElementName =
  'container' | 'grid' | 'mascotColumn' | 'stage' | 'mascotBox' | 'canvas' | 'world' | 'preview'

type Elements = Partial<Record<ElementName, HTMLElement>>

/**
 * Client sizes ignore CSS transforms, unlike the bounding rectangle that supplies the stage's
 * position.
 */
const innerSize = ({ clientWidth, clientHeight }: HTMLElement) => ({
  width: clientWidth,
  height: clientHeight,
})

function measure(elements: Elements, chatOpen: boolean): Measurements | undefined {
  const { container, grid, stage, mascotBox, canvas, preview } = elements
  if (!container || !grid || !stage) return undefined
  const viewport = window.visualViewport ?? { offsetTop: 0, width: innerWidth, height: innerHeight }
  // A property that is unset or not a number counts as 0, as the world top does before it is first
  // applied.
  const pixels = (element: HTMLElement, property: string) =>
    Number.parseFloat(getComputedStyle(element).getPropertyValue(property)) || 0
  const { top, left } = stage.getBoundingClientRect()
  return {
    bottom: viewport.offsetTop + viewport.height - pixels(container, 'padding-bottom'),
    reservedHeight: chatOpen ? 0 : COMPACT_COMPOSER_ROOM,
    viewportWidth: viewport.width,
    containerTop: container.getBoundingClientRect().top,
    gridTop: grid.getBoundingClientRect().top,
    stage: { top, left, ...innerSize(stage) },
    appliedWorldTop: pixels(stage, '--totem-world-top'),
    mascotHeight: mascotBox?.clientHeight ?? 0,
    canvas: canvas?.getBoundingClientRect(),
    preview: preview && innerSize(preview),
  }
}

/** Measures the stage once per display frame, and keeps the room in place under the mascot. */
export function useStageLayout(
  events: CompanionEvents,
  scene: () => Floors & { sectionCount: number },
) {
  const elements = shallowReactive<Elements>({})
  const measured = shallowRef(UNMEASURED)
  const chatOpen = ref(true)
  /** How much of the room's width lies before the mascot. */
  const roomCentreFraction = ref(0.5)
  const wallpaperOffset = ref(0)
  /** While it is set, scrolling is the layout's doing and not the user's. */
  let programmaticScroll = false

  const measuring = useFrameRequest(measureStageLayout)
  const recentring = useFrameRequest(recenterRoomScroll)
  const releasing = useFrameRequest(() => (programmaticScroll = false))

  function scheduleStageLayout() {
    // The guard goes up before measuring, because a resize can make the browser move the scroll
    // position by itself, and that must not overwrite the user's fraction.
    programmaticScroll = true
    // A release left over from an earlier round would drop the guard before this round has
    // scrolled.
    releasing.cancel()
    measuring.request()
  }

  function measureStageLayout() {
    const measurements = measure(elements, chatOpen.value)
    // No recentring follows here, so the guard has to be released from this branch.
    if (!measurements) return releasing.request()
    measured.value = computeStageLayout(measurements, scene().stageFloor)
    // Requested and not called directly, since the canvas's scroll width depends on styles that
    // are computed from the layout just stored.
    recentring.request()
  }

  /** `origin` is the scroll position at which the room's left edge is under the mascot. */
  function measureRoom() {
    const { canvas, world } = elements
    // A canvas without a width, such as one that is not displayed, gives nothing to scroll or
    // divide by.
    if (!canvas?.scrollWidth || !canvas.clientWidth) return undefined
    // Until the stage is measured the anchor is 0, and the middle of the canvas stands in for it.
    const anchor = Math.min(
      canvas.clientWidth,
      measured.value.totemAnchorX || canvas.clientWidth / 2,
    )
    const width = world?.offsetWidth || canvas.scrollWidth
    return { canvas, width, origin: (world?.offsetLeft ?? 0) - anchor }
  }

  function recenterRoomScroll() {
    // Requested before the room is looked up, so the guard also ends when there is no room to
    // scroll.
    releasing.request()
    const room = measureRoom()
    if (!room) return
    programmaticScroll = true
    // With the world at offset 0, an anchor of 280, a width of 2000 and a fraction of 0.5, this
    // scrolls to -280 + 1000 = 720.
    room.canvas.scrollLeft = room.origin + roomCentreFraction.value * room.width
    // The position is read back because the browser limits it to the scrollable range. The offset
    // is 0 when the room's centre is under the mascot.
    wallpaperOffset.value = room.canvas.scrollLeft - room.origin - room.width / 2
  }

  /** For the canvas's scroll event. */
  function followRoomScroll() {
    const room = measureRoom()
    if (!room || programmaticScroll) return
    const scrolled = room.canvas.scrollLeft - room.origin
    // Keeping a fraction instead of pixels lets the place survive a change of width: 1500 pixels
    // into a room of 2000 gives 0.75, and a wallpaper offset of 500.
    roomCentreFraction.value = clamp(scrolled / room.width, 0, 1)
    wallpaperOffset.value = scrolled - room.width / 2
  }

  function setChatOpen(open: boolean) {
    // Repeating the present state emits no event and measures nothing.
    if (chatOpen.value === open) return
    events.emit('chatToggled')
    chatOpen.value = open
    // An open chat reserves no height and a closed one reserves 96 pixels, so the floor moves
    // although no element need have changed size.
    scheduleStageLayout()
  }

  /** For a template: `:ref="layout.register('canvas')"`. */
  const register = (name: ElementName) => (element: unknown) => {
    // Vue passes null when the element is removed, which clears the entry. A component instance is
    // not an `HTMLElement` and is stored as undefined too.
    elements[name] = element instanceof HTMLElement ? element : undefined
  }

  // `elements` is reactive, so the observed list follows each registration and removal.
  useResizeObserver(
    computed(() => Object.values(elements)),
    scheduleStageLayout,
  )
  useEventListener('resize', scheduleStageLayout)
  useEventListener(window.visualViewport, ['resize', 'scroll'], scheduleStageLayout)
  watch([() => scene().stageFloor, () => scene().sectionCount], scheduleStageLayout)
  // Mirroring moves the stage without resizing anything.
  watch(isRightToLeft, scheduleStageLayout)

  return reactive({
    elements,
    measured,
    chatOpen,
    roomCentreFraction,
    wallpaperOffset,
    pageStyle: computed(() => stageLayoutStyle(measured.value, scene().sectionCount)),
    stageStyle: computed(() => stageStyle(measured.value, scene())),
    register,
    scheduleStageLayout,
    followRoomScroll,
    setChatOpen,
  })
}
