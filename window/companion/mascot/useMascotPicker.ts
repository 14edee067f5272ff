import { until } from '@vueuse/core'
import { clearZuzoHelloPlayed } from '@window/accounts/identity/zuzoFlags'
import { computed, reactive, ref } from 'vue'
import type { Books } from '../books/useBooks'
import type { Conversation } from '../conversation/useConversation'
import type { Scope } from '../core/scope'
import type { Drive } from '../core/useDrive'
import type { Mascots } from './useMascots'

interface Dependencies {
  scope: Scope
  drive: Drive
  conversation: Conversation
  mascots: Mascots
  books: Books
  greeting: { resetGreeting(): void }
  reset: { resetting: boolean; resetConversation(): Promise<void> }
  preferences: { saving: boolean; loading: boolean; saveZuzoPreference(): Promise<unknown> }
}

export function useMascotPicker(dependencies: Dependencies) {
  const { scope, drive, conversation, mascots, books, greeting, reset, preferences } = dependencies
  const open = ref(false)
  const locked = computed(() => preferences.saving || reset.resetting)

  async function loadWhatIsMissing() {
    if (!open.value) return
    await Promise.all([
      mascots.fullListLoaded || mascots.loadMascotCatalogue(),
      books.loaded || books.loadBookCatalogue(),
    ])
  }

  function openMascotPicker() {
    open.value = true
    void loadWhatIsMissing()
  }

  /** The new mascot starts a fresh conversation, with its greeting. */
  async function chooseMascot(id: string) {
    if (id === mascots.active?.id || locked.value) return
    const isSameDrive = scope.drive.capture()
    clearZuzoHelloPlayed(drive.uid)
    mascots.activateMascot(id)
    await preferences.saveZuzoPreference()
    await until(() => conversation.loadingConversation).toBe(false)
    // The conversation of a journal that was selected meanwhile is not this choice's to erase.
    if (!isSameDrive() || mascots.active?.id !== id) return
    greeting.resetGreeting()
    await reset.resetConversation()
  }

  return reactive({
    open,
    locked,
    loading: computed(() => mascots.loading || preferences.loading),
    loadWhatIsMissing,
    openMascotPicker,
    chooseMascot,
  })
}
