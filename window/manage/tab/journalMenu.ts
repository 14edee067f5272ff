// The sub-menu of each kind of journal. It is built again whenever anything it reads changes.
import { LOCAL_JOURNAL_ID } from '@shared/journal/generation'
import type { LinkedAccount } from '@shared/journal/records'
import { AppEvent, bus } from '@window/services/bus'
import { db } from '@window/services/database'
import { useMainStore } from '@window/services/mainStore'
import AutomationSection from '../automation/AutomationSection.vue'
import EmailSection from '../email/EmailSection.vue'
import type { ExportKind } from '../export/exportKinds'
import type { MenuContext, MenuGroup, MenuItem, SourceMenus } from '../menu/menuTypes'
import TrusteeSection from '../trustees/TrusteeSection.vue'
import { selfHostedItems, syncDriveItems } from './driveItems'

/**
 * A context without a journal stands for the local journal, which has no record of its own here.
 * Builders that take this type must cope with `undefined`; those that take a plain `MenuContext`
 * can rely on a journal.
 */
type AnyContext = MenuContext<LinkedAccount | undefined>

const importDialog = () => import('../import/ImportFilePickerDialog.vue')
const exportDialog = () => import('../export/ExportGoogleDrivePickerDialog.vue')
const renameDialog = () => import('../drive/RenameDriveDialog.vue')
const primaryDialog = () => import('../drive/PrimaryDriveDialog.vue')

/**
 * For the local journal both arguments are undefined, which the import dialog has to accept.
 */
function importItem({ journal, openDialog }: AnyContext): MenuItem {
  return {
    title: 'syncDrive.import',
    icon: 'mdi-upload',
    run: () => openDialog(importDialog, journal?.linkedAccountId, journal?.src),
  }
}

function renameItem({ journal, openDialog }: MenuContext): MenuItem {
  return {
    title: 'location.rename',
    icon: 'mdi-rename-outline',
    run: () => openDialog(renameDialog, journal),
  }
}

function firstGenerationGroup(context: AnyContext): MenuGroup {
  // Returns the handler and opens nothing itself: `exportAs('zip')` runs while the menu is built,
  // and the dialog opens once the item's `run` is called.
  const exportAs = (kind: ExportKind) => () =>
    context.openDialog(exportDialog, context.journal, kind)
  return [
    importItem(context),
    { title: 'timeline.exportZip', icon: 'mdi-zip-box', run: exportAs('zip') },
    { title: 'timeline.exportPdf', icon: 'mdi-file-pdf-box', run: exportAs('print') },
    { title: 'timeline.exportDocx', icon: 'mdi-file-word', run: exportAs('docx') },
  ]
}

function syncDriveGroup(context: MenuContext): MenuGroup {
  const { journal, drive, online, openDialog } = context
  // Offline rules differ within this group. `renameItem` has none, because the self-hosted group
  // uses it as it is, so the rule is added here; the items of `syncDriveItems` bring their own,
  // and the import stays enabled.
  return [
    {
      title: 'syncDrive.setAsPrimaryDrive',
      icon: 'mdi-star-box-outline',
      hidden: !drive.isOwner || drive.userHasPrimary,
      // Hands over `reload` itself, not its result, so it is up to the dialog whether and when the
      // drive is read again.
      run: () => openDialog(primaryDialog, journal, drive.reload),
    },
    { ...renameItem(context), disabled: !online },
    importItem(context),
    ...syncDriveItems(context),
  ]
}

function selfHostedGroup(context: MenuContext): MenuGroup {
  return [renameItem(context), importItem(context), ...selfHostedItems(context)]
}

function moveToCloudItem({ hasLinkedJournals }: AnyContext): MenuItem {
  // There is no record to take these values from, so the payload that names the local journal is
  // put together here.
  const journal = { source: 'default', linkedAccountId: LOCAL_JOURNAL_ID }
  return {
    title: 'profile.moveToCloud',
    icon: 'mdi-cloud-arrow-right',
    disabled: !hasLinkedJournals,
    run: () => bus.emit(AppEvent.OPEN_MOVE_TO_CLOUD_DIALOG, journal),
  }
}

/**
 * Compares with the store while the menu is built, and so disables the item for the journal that
 * is the default already.
 */
function defaultJournalItem(linkedAccountId: string): MenuItem {
  const store = useMainStore()
  return {
    title: 'profile.setCloudServiceAsDefault',
    icon: 'mdi-format-list-checks',
    disabled: store.selectedLinkedAccountId === linkedAccountId,
    run: () => store.saveSelectedLinkedAccountId(linkedAccountId),
  }
}

/**
 * Title, icon and the value written all come from the record that the menu was built with. Running
 * the same item twice therefore writes the same value and does not toggle; a missing `pauseSync`
 * counts as not paused, so the first run writes true.
 */
function pauseItem({ id, pauseSync }: LinkedAccount): MenuItem {
  return {
    title: pauseSync ? 'profile.resumeSync' : 'profile.pauseSync',
    icon: pauseSync ? 'mdi-play' : 'mdi-pause',
    danger: true,
    run() {
      // The bus calls its listeners at once, so a running sync is asked to stop before the record
      // changes. This happens on resuming as well as on pausing.
      bus.emit(AppEvent.REQUEST_CANCEL_SYNC)
      return db.linkedAccounts.update(id, { pauseSync: !pauseSync })
    },
  }
}

/**
 * Holds just what differs between the sources. The groups that all linked journals share are added
 * by `linkedMenu`.
 */
const sourceMenus: SourceMenus = {
  drive: (context) => [firstGenerationGroup(context)],
  sync: (context) => [
    syncDriveGroup(context),
    [{ component: TrusteeSection, hidden: !context.drive.isOwner }],
  ],
  self: (context) => [selfHostedGroup(context)],
}

function localMenu(context: AnyContext): MenuGroup[] {
  return [
    firstGenerationGroup(context),
    [moveToCloudItem(context), defaultJournalItem(LOCAL_JOURNAL_ID)],
  ]
}

/**
 * A journal with an empty `src` gets no group of its own, but keeps the email, automation, default
 * and pause groups.
 */
function linkedMenu(context: MenuContext): MenuGroup[] {
  const { journal } = context
  return [
    ...(journal.src ? sourceMenus[journal.src](context) : []),
    [{ component: EmailSection }],
    [{ component: AutomationSection }],
    [defaultJournalItem(journal.linkedAccountId), pauseItem(journal)],
  ]
}

/** Without a journal, the menu of the local one. */
export function journalMenu(context: AnyContext): MenuGroup[] {
  const { journal } = context
  // The journal is put in again because the check narrows the type of this variable, not that of
  // the whole context.
  const groups = journal ? linkedMenu({ ...context, journal }) : localMenu(context)
  // Drops a group only if all of its items are hidden. For someone who does not own a sync drive,
  // the trustee group disappears, while the drive's own group stays and still contains its hidden
  // items.
  return groups.filter((group) => group.some(({ hidden }) => !hidden))
}
