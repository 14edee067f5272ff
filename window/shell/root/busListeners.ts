import { AppEvent, useBusEvent } from '@window/services/bus'
import { useMainStore } from '@window/services/mainStore'
import type { DialogManager } from '../dialogs/dialogManager'

const LINK_DIALOGS = {
  sync: 'createSyncDrive',
  sync_shared: 'joinSharedDrive',
  sync_self: 'linkSelfHostedDrive',
} as const

const KEEP_LAST_TAB = -1

/** Answers the requests for a global dialog, from whichever screen they come. */
export function registerBusListeners(
  dialogs: DialogManager,
  hasLinkedAccounts: () => boolean,
): void {
  const store = useMainStore()
  const { open, close } = dialogs

  useBusEvent(AppEvent.OPEN_NEW_EDITOR, (template) =>
    open('editor', store.selectedLinkedAccountId, null, template ?? null),
  )
  useBusEvent(AppEvent.OPEN_EDITED_EDITOR, ({ linkedAccountId, jId }) =>
    open('editor', linkedAccountId, jId, null),
  )
  useBusEvent(AppEvent.SETTINGS, (tab) => open('settings', tab ?? KEEP_LAST_TAB))
  useBusEvent(AppEvent.CLOSE_SETTINGS, () => close('settings'))
  useBusEvent(AppEvent.SIGN_IN, () => open('signIn'))
  useBusEvent(AppEvent.CANCEL_SIGN_IN, () => close('signIn'))
  useBusEvent(AppEvent.LINK_ACCOUNT, ({ cloudService }) => open(LINK_DIALOGS[cloudService]))
  useBusEvent(AppEvent.OPEN_CLOUD_PICKER, () => open('cloudPicker'))
  useBusEvent(AppEvent.OPEN_WHATSAPP_JOURNAL_DIALOG, () => open('whatsAppJournal'))
  useBusEvent(AppEvent.OPEN_SYNC_VIEW_DIALOG, () => open(store.user ? 'syncView' : 'signIn'))
  useBusEvent(AppEvent.OPEN_MOVE_TO_CLOUD_DIALOG, (journal) => {
    if (!store.user) return open('signIn')
    return hasLinkedAccounts() ? open('moveToCloud', journal) : open('cloudPicker')
  })
  useBusEvent(AppEvent.VERIFY_EMAIL, async () => {
    const dialog = await dialogs.instance('verifyEmail')
    dialog?.reloadDialog?.()
  })
}
