const CODES = ['ENOSPC', 'EDQUOT', 'EROFS', 'EACCES', 'EPERM']

/** Whether a write failed because the disk is full or the folder is read-only. */
export function isUnwritable(error: unknown): boolean {
  return CODES.includes((error as NodeJS.ErrnoException).code ?? '')
}

/** What to tell the user of a failure to start. */
export function startFailureText(error: Error, userDataFolder: string): string {
  if (!isUnwritable(error)) return error.message
  return `Unable to write to ${userDataFolder}. It may be full or read-only. (${error.message})`
}
