// The items that manage a sync drive or a self-hosted drive on its server.
import type { MenuContext, MenuItem } from '../menu/menuTypes'

/**
 * Each dialog is passed on as a function that imports it, so its code is loaded when that function
 * is called and not together with the menu.
 */
const printDialog = () => import('../jobs/PrintSyncDriveDialog.vue')
const exportDialog = () => import('../jobs/ExportSyncDriveDialog.vue')
const backupDialog = () => import('../jobs/BackupSyncDriveDialog.vue')
const webLinkDialog = () => import('../sharing/ManageWebLinkDialog.vue')
const sharingDialog = () => import('../sharing/ManageSharedSyncDriveDialog.vue')
const tagDialog = () => import('../tags/TagManagerDialog.vue')
const encryptionDialog = () => import('../drive/ManageSyncDriveEncryptionDialog.vue')
const deleteDialog = () => import('../drive/DeleteSyncDriveDialog.vue')
const selfHostedDialog = () => import('../drive/ManageSelfHostedSyncDriveDialog.vue')

/**
 * Shared by both kinds of drive. `syncDriveItems` disables its whole list offline anyway, so the
 * check in here is what counts for a self-hosted drive, whose items get no such pass.
 */
function tagsItem({ journal, online, openDialog }: MenuContext): MenuItem {
  return {
    title: 'editor.tags',
    icon: 'mdi-tag-multiple',
    disabled: !online,
    run: () => openDialog(tagDialog, journal),
  }
}

export function syncDriveItems(context: MenuContext): MenuItem[] {
  const { journal, drive, online, openDialog } = context
  // False as long as no profile is loaded, so an unknown drive never passes for an empty one. A
  // count and a size that are zero or absent give true; 0 entries with 12 bytes of files give
  // false.
  const isEmpty = !!drive.profile && !drive.profile.entriesCount && !drive.profile.filesStorageSize
  const items: MenuItem[] = [
    {
      title: 'syncDrive.cloudPrint',
      icon: 'mdi-cloud-print',
      beta: true,
      run: () => openDialog(printDialog, journal),
    },
    {
      title: 'syncDrive.exportTo',
      subtitle: 'syncDrive.exportDoc',
      icon: 'mdi-file-export',
      beta: true,
      run: () => openDialog(exportDialog, journal),
    },
    {
      title: 'syncDrive.backups',
      icon: 'mdi-archive',
      disabled: !drive.isOwner || drive.loading,
      busy: drive.loading,
      run: () => openDialog(backupDialog, journal.id),
    },
    tagsItem(context),
    {
      title: 'webLink.sharedWebLinks',
      subtitle: 'webLink.desc2',
      icon: 'custom:webLink',
      beta: true,
      run: () => openDialog(webLinkDialog, journal.id),
    },
    {
      title: 'profile.sharedJournal',
      subtitle: 'profile.sharedJournalMessage',
      icon: 'custom:sharedCloudSync',
      run: () => openDialog(sharingDialog, journal.id),
    },
    {
      title: 'syncDrive.e2ee',
      subtitle: 'syncDrive.manageEncryptionSubtitle',
      icon: 'custom:securedCloudSync',
      hidden: !drive.isOwner,
      // `isEmpty` is worked out as the items are built, so the dialog gets the state of the
      // profile at that time.
      run: () => openDialog(encryptionDialog, journal, isEmpty),
    },
    {
      title: 'syncDrive.delete',
      icon: 'mdi-cloud-remove',
      beta: true,
      danger: true,
      run: () => openDialog(deleteDialog, journal),
    },
  ]
  // Offline, this disables every item, and an item's own reason is kept: the backups of someone
  // who is not the owner stay disabled online too. An item that says nothing ends up with false.
  return items.map((item) => ({ ...item, disabled: item.disabled || !online }))
}

/**
 * The token dialog is not tied to `online`, so it can be opened without a connection, unlike the
 * tags.
 */
export function selfHostedItems(context: MenuContext): MenuItem[] {
  const { journal, openDialog } = context
  return [
    tagsItem(context),
    {
      title: 'selfHost.apiToken',
      icon: 'mdi-key',
      run: () => openDialog(selfHostedDialog, journal),
    },
  ]
}
