import { AppEvent, bus, useBusEvent, type ToastMessage } from '@window/services/bus'
import { locked } from '@window/services/lock'
import { whenever } from '@vueuse/core'
import { nextTick, shallowReactive, type Ref } from 'vue'

const NOTICES = [
  AppEvent.SHOW_APP_SNACKBAR,
  AppEvent.SHOW_APP_WHISPER,
  AppEvent.SHOW_SETTINGS_WHISPER,
] as const

/** What work reports that has ended while the window was locked is shown after the lock. */
export function useHeldNotices(journalVisible: Ref<boolean>): readonly ToastMessage[] {
  const held = shallowReactive<ToastMessage[]>([])
  for (const event of NOTICES) {
    useBusEvent(event, (notice) => {
      if (locked.value) held.push(notice)
    })
  }
  whenever(journalVisible, async () => {
    await nextTick()
    for (const notice of held.splice(0)) bus.emit(AppEvent.SHOW_APP_SNACKBAR, notice)
  })
  return held
}
