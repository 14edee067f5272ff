// Every path of the services that keep journals. docs/sync-protocol.md gives their bodies.

/** Below `syncBaseUrl`. */
export const SYNC_PATHS = {
  listDrives: '/accounts/list',
  getDrive: '/accounts/get',
  createDrive: '/accounts/create',
  renameDrive: '/accounts/rename',
  setPrimaryDrive: '/accounts/updatePrimary',
  deleteDrive: '/accounts/delete',
  invalidateDrive: '/accounts/invalidate',
  setEncryption: '/accounts/encryption',
  validateKeys: '/accounts/validateKeys',
  invite: '/share/invite',
  join: '/share/join',
  removeUser: '/share/remove',
  createLegacyPlan: '/legacy/create',
  listWebLinks: '/webLinks/list',
  deleteWebLink: '/webLinks/delete',

  getEntry: '/entries/get',
  createEntry: '/entries/create',
  updateEntry: '/entries/update',
  deleteEntry: '/entries/delete',
  entryChanges: '/entries/changes',
  getFile: '/files/get',
  listFiles: '/files/list',
  deleteFile: '/files/delete',
  fileChanges: '/files/changes',
  listTags: '/tags/list',
  renameTag: '/tags/rename',
  deleteTag: '/tags/delete',
  tagChanges: '/tags/changes',
  deletionChanges: '/trashes/changes',

  printThemes: '/print/_themes',
  listPrintJobs: '/print/list',
  deletePrintJob: '/print/delete',
  initiatePrintJob: '/print/initiateByAttrs',
  epubThemes: '/documentExport/epub/_themes',
  listDocumentExports: '/documentExport/list',
  deleteDocumentExport: '/documentExport/delete',
  initiateDocumentExport: '/documentExport/initiateByAttrs',
  listBackups: '/backups/list',
  initiateBackup: '/backups/initiate',
  deleteBackup: '/backups/delete',
} as const

/**
 * Ends with a slash because the self-hosted paths start without one: '/api/v1/' and 'entries/get'
 * join to '/api/v1/entries/get'. The paths of the sync service carry their own leading slash
 * instead, so entries cannot be moved from one table to the other unchanged.
 */
export const SELF_HOSTED_PREFIX = '/api/v1/'

/** Below a self-hosted server's address and `SELF_HOSTED_PREFIX`. */
export const SELF_HOSTED_PATHS = {
  getDrive: 'accounts/get',
  invalidateDrive: 'accounts/invalidate',
  getEntry: 'entries/get',
  createEntry: 'entries/create',
  updateEntry: 'entries/update',
  deleteEntry: 'entries/del',
  entryChanges: 'entries/changes',
  getFile: 'files/get',
  listFiles: 'files/list',
  uploadFile: 'files/upload',
  deleteFile: 'files/del',
  fileChanges: 'files/changes',
  listTags: 'tags/list',
  renameTag: 'tags/rename',
  deleteTag: 'tags/del',
  tagChanges: 'tags/changes',
  deletionChanges: 'trashes/changes',
} as const

/** Below `functionsBaseUrl`. */
export const FUNCTIONS_PATHS = {
  getUser: '/user/get',
  deleteUser: '/user/delete',
  clearZuzoMemory: '/user/zuzo/stm/clear',
  listClouds: '/cloud/list',
  enableEmailToken: '/cloud/enableEmailToken',
  enableZapierToken: '/cloud/enableZapierToken',
  setUpReminder: '/cloud/setupEmailNotification2',
  verifyReminder: '/cloud/verifyEmailNotificationCode',
  listLinkedAccounts: '/oauth/all/linkedAccounts',
  refreshDriveToken: '/oauth/drive/refresh',
  linkSelfHosted: '/self/create',
  getSelfHosted: '/self/get',
  updateSelfHosted: '/self/update',
} as const

/** Below `googleApisBaseUrl`. */
export const GOOGLE_DRIVE_PATHS = {
  files: '/drive/v3/files',
  newIds: '/drive/v3/files/generateIds',
  upload: '/upload/drive/v3/files',
  changes: '/drive/v3/changes',
  startPageToken: '/drive/v3/changes/startPageToken',
} as const

/** The object in cloud storage from which the sync service takes an entry's media file. */
export function fileUploadPath(uid: string, syncDriveId: string, entryId: string, name: string) {
  // The parts are inserted as they are, without any encoding: "u1", "d1", "e1" and "a.jpg" give
  // 'fileUpload/u1/syncDrives/d1/entries/e1/a.jpg'. A slash within `name` would therefore add a
  // level to the path. An id that still has its "sync-" would name a different object, so it has
  // to go through `syncDriveIdOf` first.
  return `fileUpload/${uid}/syncDrives/${syncDriveId}/entries/${entryId}/${name}`
}

/** The sync service's id of a journal, given with or without its "sync-". */
export function syncDriveIdOf(linkedAccountId: string): string {
  // The pattern is anchored and not global, so it takes off one prefix at the very start and
  // nothing else: "sync-abc" and "abc" both give "abc", while "my-sync-1" stays whole. Calling it
  // again on a result changes nothing, unless the bare id itself begins with "sync-".
  return linkedAccountId.replace(/^sync-/, '')
}
