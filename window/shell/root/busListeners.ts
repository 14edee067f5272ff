/*
 * Connects the bus to the dialog manager: requests open, close or reload a dialog by its name.
 * Where the choice depends on the user, the linked accounts or an editor already shown, that is
 * looked up when the event comes, so a later sign-in needs no new registration.
 */
import { awaitEditor } from '@window/kit/typedAhead'
import {
  AppEvent,
  useBusEvent,
  type AppEventPayloads,
  type EditorTemplate,
} from '@window/services/bus'
import { finishWhenLocked } from '@window/services/lock'
import { useMainStore } from '@window/services/mainStore'
import type { DialogManager } from '../dialogs/dialogManager'
import type { DialogArguments } from '../dialogs/globalDialogs'

/**
 * Keyed by the cloudService that LINK_ACCOUNT carries: sync_shared opens joinSharedDrive.
 */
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

  const openSignIn = () => open('signIn')
  const openCloudPicker = () => open('cloudPicker')
  // The default replaces only undefined, so a tab 0 is passed on as it is.
  const openSettings = (tab = KEEP_LAST_TAB) => open('settings', tab)
  const openSyncViewOrSignIn = () => (store.user ? open('syncView') : openSignIn())

  // The entry is a tuple in the order of the dialog's arguments: linked account, entry id,
  // template. Whether the editor is shown is asked before opening it, so the answer describes what
  // the request found.
  function openEditor(entry: DialogArguments['editor'], typed?: string) {
    // An editor that is open already has the keys.
    if (!dialogs.isShown('editor')) awaitEditor(typed)
    return open('editor', ...entry)
  }

  function openNewEntryEditor(template?: EditorTemplate) {
    return openEditor([store.selectedLinkedAccountId, null, template ?? null], template?.typed)
  }

  function openEditedEntryEditor(entryId: AppEventPayloads['OPEN_EDITED_EDITOR']) {
    return openEditor([store.selectedLinkedAccountId, entryId, null])
  }

  // Two conditions come first: without a user this leads to the sign-in, and without linked
  // accounts to the cloud picker. The journal is handed on only when both are met.
  function openMoveToCloud(journal: AppEventPayloads['OPEN_MOVE_TO_CLOUD_DIALOG']) {
    if (!store.user) return openSignIn()
    return hasLinkedAccounts() ? open('moveToCloud', journal) : openCloudPicker()
  }

  useBusEvent(AppEvent.OPEN_NEW_EDITOR, openNewEntryEditor)
  useBusEvent(AppEvent.OPEN_EDITED_EDITOR, openEditedEntryEditor)
  useBusEvent(AppEvent.SETTINGS, openSettings)
  useBusEvent(AppEvent.CLOSE_SETTINGS, () => close('settings'))
  useBusEvent(AppEvent.SIGN_IN, openSignIn)
  useBusEvent(AppEvent.CANCEL_SIGN_IN, () => close('signIn'))
  useBusEvent(AppEvent.LINK_ACCOUNT, ({ cloudService }) => open(LINK_DIALOGS[cloudService]))
  useBusEvent(AppEvent.OPEN_CLOUD_PICKER, openCloudPicker)
  useBusEvent(AppEvent.OPEN_WHATSAPP_JOURNAL_DIALOG, () => open('whatsAppJournal'))
  useBusEvent(AppEvent.OPEN_SYNC_VIEW_DIALOG, openSyncViewOrSignIn)
  useBusEvent(AppEvent.OPEN_MOVE_TO_CLOUD_DIALOG, openMoveToCloud)
  useBusEvent(AppEvent.REPEAT_EXPORT, (interrupted) => {
    const { kind, jId } = interrupted
    // The handler does not wait for the export; the promise of the open dialog goes to
    // finishWhenLocked.
    void finishWhenLocked(open('exporter', interrupted, kind, jId, interrupted))
  })
  useBusEvent(AppEvent.VERIFY_EMAIL, async () => {
    const dialog = await dialogs.instance('verifyEmail')
    // Without an instance, or with one that has no reloadDialog, nothing happens.
    dialog?.reloadDialog?.()
  })
}
