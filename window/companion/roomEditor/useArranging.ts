/*
 * Edits the totems already placed in a room by turning, mirroring, reordering and removing them.
 * Reordering and removal build a new list and hand it to one function that assigns it to the room
 * and saves, while turning and mirroring merge a change into the position, move the instance and
 * then save. Removal takes two steps that share the candidate and the open flag, so it does
 * nothing until the confirmation has been opened.
 */
import { reactive, ref, shallowRef } from 'vue'
import { useSound } from '../core/useSound'
import type { Preferences } from '../preferences/usePreferences'
import {
  ROTATION_STEP,
  type DrawnTotem,
  type TotemInstance,
  type TotemPosition,
} from '../room/roomRecords'
import type { Room } from '../room/useRoom'

/** What can be done to a placed totem. Every change goes straight into the room and is saved. */
export function useArranging(room: Room, preferences: Preferences) {
  const focusedId = ref<string>()
  /** The confirmation keeps its totem while it fades out. */
  const removalCandidate = shallowRef<DrawnTotem>()
  const removalOpen = ref(false)
  const removeSound = useSound('/companion/sounds/totem-remove.ogg')

  // Unused photos are forgotten only after the save has resolved; a rejected save skips that step.
  const save = () => void preferences.saveZuzoPreference().then(room.forgetUnusedPhotos)

  function applyRoomEdit(instances: TotemInstance[]) {
    room.instances = instances
    save()
  }

  function reposition({ id, position }: DrawnTotem, change: Partial<TotemPosition>) {
    room.move(id, { ...position, ...change })
    save()
  }

  function rotateTotem(item: DrawnTotem) {
    // A missing rotation counts as 0, and the remainder wraps a full turn: if the step were 90,
    // 270 would become 0.
    reposition(item, { rotation: ((item.position.rotation ?? 0) + ROTATION_STEP) % 360 })
  }

  function flipTotem(item: DrawnTotem) {
    // Mirroring back stores undefined, not false, so the position carries either true or nothing.
    reposition(item, { flipped: !item.position.flipped || undefined })
  }

  const only = (item: DrawnTotem) => room.instances.filter(({ id }) => id === item.id)
  const allBut = (item: DrawnTotem) => room.instances.filter(({ id }) => id !== item.id)

  function confirmTotemRemoval(item: DrawnTotem) {
    removalCandidate.value = item
    removalOpen.value = true
  }

  function removeTotemInstance() {
    // A second confirmation during the fade finds the flag already false and stops here, so
    // nothing is removed or sounded twice.
    if (!removalOpen.value || !removalCandidate.value) return
    removalOpen.value = false
    applyRoomEdit(allBut(removalCandidate.value))
    void removeSound.play()
  }

  function end() {
    focusedId.value = undefined
    removalOpen.value = false
  }

  return reactive({
    focusedId,
    removalCandidate,
    removalOpen,
    save,
    applyRoomEdit,
    rotateTotem,
    flipTotem,
    // The back is the start of the list: with a, b, c in the room and c chosen, the new order is
    // c, a, b.
    sendTotemToBack: (item: DrawnTotem) => applyRoomEdit([...only(item), ...allBut(item)]),
    bringTotemToFront: (item: DrawnTotem) => applyRoomEdit([...allBut(item), ...only(item)]),
    confirmTotemRemoval,
    removeTotemInstance,
    end,
  })
}

export type Arranging = ReturnType<typeof useArranging>
