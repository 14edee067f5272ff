/*
 * Lets the user select a totem in the room and care for it, playing a timed sequence while the
 * service is asked for the new growth. `startTotemCare` runs the sequence and the request side by
 * side; `careForTotem` makes the request and checks the reply, and `applyTotemGrowth` puts it into
 * the room. The phase and the selection belong together: while a phase lasts, the selection cannot
 * be changed by a tap. `sequences` stops a sequence that has been ended early, and the drive's
 * scope keeps a late reply out of another drive's room.
 */
import { useIntervalFn } from '@vueuse/core'
import { t } from '@window/services/i18n'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { replyWith } from '@window/services/remote/replySchemas'
import { wholeNumber } from '../core/checks'
import { callAsUser } from '../core/functionsClient'
import { errorNotice } from '../core/notices'
import { createCounter, type Scope } from '../core/scope'
import { usePause } from '../core/usePause'
import { useSound } from '../core/useSound'
import type { Celebration } from '../gems/useCelebration'
import { noteGrowth } from '../preferences/lateUpdates'
import { unsentRooms } from '../preferences/unsentRooms'
import type { Preferences } from '../preferences/usePreferences'
import type { DrawnTotem } from '../room/roomRecords'
import type { Room } from '../room/useRoom'
import type { Totem } from '../totems/totem'

const CARE_INTERVAL_MS = 86_400_000
const TIMES_MS = {
  full: { watering: 2300, sparkle: 680, reward: 1600 },
  reduced: { watering: 900, sparkle: 350, reward: 650 },
}
/**
 * Looked up by the totem's `grow`, with `water` for a totem that has none.
 */
const CALLS = {
  water: { path: 'water', failure: 'zuzo.errors.plantWaterFailed' },
  food: { path: 'feed', failure: 'zuzo.errors.fishFeedFailed' },
} as const

interface Dependencies {
  scope: Scope
  drive: { uid: string }
  room: Room
  preferences: Preferences
  celebration: Celebration
  motion: { reduced: boolean }
  tapSound: { play(): unknown }
}

/** Watering a plant or feeding a pet, once a day. The service decides how it grows. */
export function useCare(dependencies: Dependencies) {
  const { scope, drive, room, preferences, celebration, motion, tapSound } = dependencies
  const selectedId = ref<string>()
  const phase = ref<'watering' | 'reward'>()
  /** The notice keeps its totem while it fades out. */
  const noticeTotem = shallowRef<Totem>()
  const noticeOpen = ref(false)
  // Moved on by the interval below, so that a totem becomes due again while the window stays open,
  // up to a minute late.
  const now = ref(Date.now())
  const sequences = createCounter()
  const pause = usePause()
  const waterSound = useSound('/companion/sounds/plant-water.mp3')
  const sparkleSound = useSound('/companion/sounds/plant-sparkle.mp3')

  const selected = computed(() => room.findFurniture(selectedId.value))

  // A totem that was never cared for is due. A time slightly ahead of `now`, which lags behind the
  // clock, gives a negative difference and rightly counts as recent.
  const isCaredRecently = ({ growthUpdatedAt }: DrawnTotem) =>
    !!growthUpdatedAt && now.value - growthUpdatedAt < CARE_INTERVAL_MS

  const canCareNow = (item: DrawnTotem) =>
    !isCaredRecently(item) && !(phase.value && item.id === selectedId.value)

  // While something is selected, a tap on any totem only clears the selection; choosing another
  // takes a second tap.
  function selectGrowingTotem(item: DrawnTotem) {
    if (selectedId.value) return clearGrowingTotemSelection()
    void tapSound.play()
    selectedId.value = item.id
  }

  function clearGrowingTotemSelection() {
    if (!phase.value) selectedId.value = undefined
  }

  // Advancing the counter makes a sequence that is still pausing give up at its next check.
  function end() {
    sequences.next()
    phase.value = undefined
    selectedId.value = undefined
  }

  async function careForTotem({ id, totem }: DrawnTotem) {
    // The scope and the user are both captured before the first await, so a reply is noted for the
    // user who asked even if the drive has changed since.
    const isCurrent = scope.drive.capture()
    const { uid } = drive
    const { path, failure } = CALLS[totem.grow ?? 'water']
    try {
      // The service does not know yet what has just been placed.
      const isNew = unsentRooms.of(uid)?.placed.some((placed) => placed.id === id)
      if (isNew) await unsentRooms.flush(uid)
      const address = `/user/preferences/zuzo/totem/${path}`
      const reply = await callAsUser(address, replyWith({}), {
        body: { instanceId: id },
        timeout: 15_000,
      })
      const growthStage = wholeNumber(reply.stage)
      // A stage beyond the totem's highest is dropped without a notice. A totem without growth
      // data can only be at stage 0.
      if (growthStage === undefined || growthStage > (totem.growth?.maxStage ?? 0)) return undefined
      const growthUpdatedAt = wholeNumber(reply.growthUpdatedAt, 1)
      const growth = { growthStage, growthUpdatedAt }
      if (growthUpdatedAt) noteGrowth(uid, id, { growthStage, growthUpdatedAt })
      return { id, growth, rewarded: reply.rewarded === true, isCurrent }
    } catch {
      if (isCurrent()) errorNotice(t(failure))
      return undefined
    }
  }

  function applyTotemGrowth(result: Awaited<ReturnType<typeof careForTotem>>) {
    // Covers a failed request, which gives undefined, as well as a drive that has been left.
    if (!result?.isCurrent()) return
    room.instances = room.instances.map((instance) =>
      instance.id === result.id ? { ...instance, ...result.growth } : instance,
    )
    preferences.writeOfflineCopy()
    if (result.rewarded) void celebration.fetchPendingRewards(true)
  }

  async function startTotemCare() {
    const item = selected.value
    if (!item || phase.value) return
    if (isCaredRecently(item)) {
      noticeTotem.value = item.totem
      noticeOpen.value = true
      return
    }
    const isRunning = sequences.next()
    const times = motion.reduced ? TIMES_MS.reduced : TIMES_MS.full
    phase.value = 'watering'
    void waterSound.play()
    // Not awaited here, so a slow service does not hold up the animation.
    const result = careForTotem(item)
    await pause(times.watering)
    // Attached only after the watering, so the totem does not grow before it has been watered. It
    // stands before the check because the care counts even if the sequence was ended.
    void result.then(applyTotemGrowth)
    if (!isRunning()) return
    phase.value = 'reward'
    await pause(times.sparkle)
    if (!isRunning()) return
    void sparkleSound.play()
    // The sparkle delay is part of the reward time: 680 and 920 ms make 1600, and the full
    // sequence lasts 3900 ms.
    await pause(times.reward - times.sparkle)
    if (isRunning()) end()
  }

  useIntervalFn(() => (now.value = Date.now()), 60_000)
  // Also ends the sequence when the selected totem disappears from the room.
  watch(selected, (item) => item ?? end())

  return reactive({
    selected,
    phase,
    noticeTotem,
    noticeOpen,
    canCareNow,
    selectGrowingTotem,
    clearGrowingTotemSelection,
    startTotemCare,
  })
}
