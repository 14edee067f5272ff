/*
 * Runs the mascot picker, from opening it and loading its lists to switching mascots. A choice
 * either takes effect at once or, when there may be messages to lose, waits for confirmation; both
 * ways end in changeMascot. That step puts the mascot on stage, saves the choice and resets the
 * conversation, and stops short of the reset if the drive changed meanwhile.
 */
import { until } from '@vueuse/core'
import { clearZuzoHelloPlayed } from '@window/accounts/identity/zuzoFlags'
import { finishWhenLocked } from '@window/services/lock'
import { computed, reactive, ref } from 'vue'
import type { Books } from '../books/useBooks'
import type { Conversation } from '../conversation/useConversation'
import type { ZuzoLiveSession } from '../conversation/useLiveSession'
import type { Reset } from '../conversation/useReset'
import type { Scope } from '../core/scope'
import type { Drive } from '../core/useDrive'
import type { Preferences } from '../preferences/usePreferences'
import type { Mascots } from './useMascots'

interface Dependencies {
  scope: Scope
  drive: Drive
  conversation: Conversation
  live: ZuzoLiveSession
  mascots: Mascots
  books: Books
  greeting: { resetGreeting(): void }
  reset: Reset
  preferences: Preferences
}

export function useMascotPicker(dependencies: Dependencies) {
  const { scope, drive, conversation, live, mascots, books, greeting, reset, preferences } =
    dependencies
  const open = ref(false)
  /** Until the saved choices are known, a new one could not be kept, or would overwrite them. */
  const unread = computed(() => !preferences.resolved)
  const locked = computed(() => unread.value || preferences.saving || reset.resetting)
  const confirmationOpen = ref(false)
  // Set before the confirmation opens, and read only when it is confirmed.
  let candidateId = ''

  // Does nothing while the picker is closed, so it can be called whenever the connection returns.
  // Lists that are already loaded are skipped.
  async function loadWhatIsMissing() {
    if (!open.value) return
    await Promise.all([
      mascots.fullListLoaded || mascots.loadMascotCatalogue(),
      books.loaded || books.loadBookCatalogue(),
    ])
  }

  async function openMascotPicker() {
    open.value = true
    await preferences.resolveRoom()
    await loadWhatIsMissing()
  }

  // Asks for the mascots again even if a full list is there, unlike loadWhatIsMissing, which then
  // covers the books.
  async function retry() {
    await preferences.resolveRoom()
    await mascots.loadMascotCatalogue()
    await loadWhatIsMissing()
  }

  async function chooseMascot(id: string) {
    // Choosing the mascot already on stage would otherwise erase the conversation for nothing.
    if (id === mascots.active?.id || locked.value) return
    // While the conversation loads, its messages are not known yet, so it is treated as one that
    // has some.
    const mayErase = conversation.loadingConversation || live.visibleMessages.length > 0
    if (!mayErase) return changeMascot(id)
    candidateId = id
    confirmationOpen.value = true
  }

  async function confirmMascot() {
    // Closing before the change makes a second click do nothing.
    if (!confirmationOpen.value) return
    confirmationOpen.value = false
    await changeMascot(candidateId)
  }

  /** The new mascot starts a fresh conversation, with its greeting. */
  async function changeMascot(id: string) {
    // Captured before the first await, so that a switch of drive during the waits below is
    // noticed.
    const isSameDrive = scope.drive.capture()
    clearZuzoHelloPlayed(drive.uid)
    mascots.activateMascot(id)
    // Not awaited here: the save runs while the conversation loads, and its promise is handed to
    // the reset.
    const saved = preferences.saveZuzoPreference()
    // A load still under way could bring the old messages back after the reset.
    await until(() => conversation.loadingConversation).toBe(false)
    // The conversation of a journal that was selected meanwhile is not this choice's to erase.
    if (!isSameDrive()) return
    greeting.resetGreeting()
    await finishWhenLocked(reset.resetConversation(undefined, saved))
  }

  return reactive({
    open,
    unread,
    locked,
    loading: computed(() => mascots.loading || preferences.loading),
    loadWhatIsMissing,
    openMascotPicker,
    retry,
    chooseMascot,
    confirmationOpen,
    confirmMascot,
  })
}
