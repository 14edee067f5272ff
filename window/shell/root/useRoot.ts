import { useComposition } from '@window/kit/composition'
import { promiseTimeout, useActiveElement, useEventListener, whenever } from '@vueuse/core'
import { accountService } from '@window/accounts/accountService'
import { isAwaitingBrowser, listenForSignInReturn } from '@window/accounts/signIn/useBrowserSignIn'
import { useSyncRequests } from '@window/accounts/sync/useSyncRequests'
import { openTextFieldMenu } from '@window/kit/contextMenu'
import { useSecondClick } from '@window/kit/secondClick'
import { keepTypedAhead, retrieveKeptEntry } from '@window/editor/keptEntry'
import { hasImportBehindLock } from '@window/manage/import/importBehindLock'
import { awaitEditor, screenAwaited } from '@window/kit/typedAhead'
import { dropWaiting } from '@window/kit/waitingKeys'
import { AppEvent, bus } from '@window/services/bus'
import { isRestoring, keepCopies, restoredJournal } from '@window/services/copy/keepCopies'
import { db } from '@window/services/database'
import { bridge, useHostMessage } from '@window/services/host/bridge'
import { retrieve } from '@window/services/host/retrieve'
import { detectLocale, t } from '@window/services/i18n'
import { locked } from '@window/services/lock'
import { useMainStore } from '@window/services/mainStore'
import { useLiveQuery } from '@window/services/useLiveQuery'
import { computed, nextTick, onMounted, ref, shallowRef } from 'vue'
import type { DialogManager } from '../dialogs/dialogManager'
import { registerBusListeners } from './busListeners'
import { useAppearance } from './useAppearance'
import { leaveMissingJournal } from './leaveMissingJournal'
import { useBodyState } from './useBodyState'
import { useCloseGuard } from './useCloseGuard'
import { useHarmlessFocus } from './useHarmlessFocus'
import { useMenuTab } from './useMenuTab'
import { useHeldNotices } from './useHeldNotices'
import { useLock } from './useLock'
import { useNotices } from './useNotices'
import { useUnfinishedWork } from './useUnfinishedWork'
import { useUnsentCompanionChanges } from './useUnsentCompanionChanges'
import { setDockMenu, useWindowActions } from './windowActions'

/** Starts the window, and connects everything that lives as long as it does. */
export function useRoot(dialogs: DialogManager) {
  keepCopies()
  const store = useMainStore()
  const linkedAccounts = useLiveQuery(() => db.linkedAccounts.toArray(), [])
  const windowFocused = ref(false)
  const booted = ref(false)
  /** No page is even created before the start-up is over and its lock has been opened. */
  const journalVisible = ref(false)
  const focused = useActiveElement()
  const written = shallowRef<EventTarget | null>()
  useEventListener('input', ({ target }) => (written.value = target))
  /** What opens by itself waits for the end: it would take the next words. */
  const isWriting = computed(
    () => dialogs.isShown('editor') || (!!focused.value && focused.value === written.value),
  )

  const { applyAppearance } = useAppearance()

  registerBusListeners(dialogs, () => linkedAccounts.value.length > 0)
  useBodyState(() => windowFocused.value)
  useSecondClick(window)
  useComposition(document)
  useHarmlessFocus()
  useMenuTab()
  // Neither the button that asked for the editor nor a page that still loads behind it takes the first words.
  whenever(
    () =>
      screenAwaited.value &&
      dialogs.isShown('editor') &&
      focused.value?.closest('.v-overlay, [data-passing]') === null,
    () => document.querySelector<HTMLElement>('[data-passing]')?.focus(),
    { flush: 'post' },
  )
  const heldNotices = useHeldNotices(journalVisible)
  const { lockAtStart } = useLock(dialogs, {
    isAway: () => !windowFocused.value,
    isWorkShown: () => heldNotices.length === 0 && !hasImportBehindLock(),
  })
  useCloseGuard()
  useNotices(() => dialogs.isShown('settings'))
  useSyncRequests()
  useUnsentCompanionChanges(windowFocused)
  useWindowActions({
    isBlocked: () => !journalVisible.value || locked.value,
    isEditing: () => dialogs.isShown('editor'),
  })

  useHostMessage('main->renderer:active', (focused) => {
    windowFocused.value = focused
    void accountService.refreshIdTokenIfExpired()
  })
  useEventListener('contextmenu', openTextFieldMenu)
  // The kit would close a menu or dialog by the Escape that only takes a half-written word back.
  useEventListener(document, 'keydown', (event) => {
    if (event.isComposing) event.stopPropagation()
  })
  useHostMessage('main->renderer:handleContextMenu', (payload) => {
    if (payload.startsWith('delete:')) bus.emit(AppEvent.HANDLE_CONTEXT_MENU, { payload })
  })

  async function bootApp(): Promise<void> {
    const [platform, httpPort] = await Promise.all([
      retrieve('platform'),
      retrieve('httpPort'),
      store.bootSecretKeys(),
      store.bootHostStore(),
    ])
    store.platform = platform ?? ''
    store.httpPort = httpPort ?? null
    leaveMissingJournal().catch((error) => console.error('The journals cannot be listed', error))
    store.bootLocalStorage()
    accountService.start()
    listenForSignInReturn()
    await detectLocale()

    lockAtStart()
    bridge.send('appReady', true)
    windowFocused.value = document.hasFocus()
    if (!store.seenOnboard) void dialogs.open('onboarding')
    setDockMenu(store.platform)

    await promiseTimeout(0)
    await applyAppearance()
    booted.value = true
  }

  /** What was open when the window was last taken away, however that came. */
  async function showJournal(): Promise<void> {
    const kept = await retrieveKeptEntry().catch((error) => {
      console.error('The unsaved entry cannot be read', error)
      return undefined
    })
    if (locked.value) return
    // Before anything else can open an editor, whose text would replace the kept one.
    if (kept) {
      if (!screenAwaited.value) awaitEditor()
      keepTypedAhead(kept)
      void dialogs.open('editor', kept.linkedAccountId, kept.id, null, kept)
    }
    // Files that were picked just before the end, for an entry that is not here.
    if (kept === null) void bridge.invoke('renderer->main:clearPickedFiles', undefined)
    journalVisible.value = true
    if (kept !== undefined) return
    await nextTick()
    const message = `${t('misc.unsavedChanges')}: ${t('error.errorMessageFile')}`
    bus.emit(AppEvent.SHOW_APP_SNACKBAR, { type: 'error', message })
  }

  onMounted(bootApp)
  whenever(locked, () => {
    journalVisible.value = false
    // The next keys are a passcode.
    screenAwaited.value = false
  })
  // The editor keeps them as it goes.
  whenever(locked, dropWaiting, { flush: 'post' })
  whenever(
    () => booted.value && !locked.value && !journalVisible.value,
    () => void showJournal(),
  )
  whenever(
    () => journalVisible.value && (isRestoring.value || !isWriting.value) && restoredJournal.value,
    (journal) => void dialogs.open('restoredJournal', journal),
    { once: true },
  )
  useUnfinishedWork(dialogs, () => journalVisible.value && !isWriting.value)
  // The lock has closed the dialog that waits for the browser.
  whenever(
    () => journalVisible.value && !isWriting.value,
    () => isAwaitingBrowser() && void dialogs.open('signIn'),
  )
  // What is typed into the gap while the code loads would be late, or lost.
  whenever(journalVisible, () =>
    requestIdleCallback(() => dialogs.load('editor').then(() => dialogs.load('settings'))),
  )
  // These dialogs are about accounts and clouds; a start without either need not load them.
  whenever(
    () => journalVisible.value && (!!store.user || linkedAccounts.value.length > 0),
    dialogs.mountSelfOpening,
  )

  return { linkedAccounts, journalVisible, isWriting }
}
