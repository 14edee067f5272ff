import { randomBytes } from 'node:crypto'
import { statfs, writeFile } from 'node:fs/promises'
import { constants } from 'node:os'
import { join } from 'node:path'
import { withScratchFolder } from './scratchFolder'

const READ_ONLY_CODES = ['EROFS', 'EACCES', 'EPERM']

const PROBE_BYTES = 256 * 1024

/** Also of a quota that is used up, for which Node has a number but no code. */
export function isFull(error: unknown): boolean {
  const { code, errno } = error as NodeJS.ErrnoException
  return code === 'ENOSPC' || errno === -constants.errno.EDQUOT
}

/** Whether a write failed because the disk is full or the folder is read-only. */
export function isUnwritable(error: unknown): boolean {
  return isFull(error) || READ_ONLY_CODES.includes((error as NodeJS.ErrnoException).code ?? '')
}

/**
 * Rejects on a full disk. The browser writes even to open its database, and has no way to say why
 * it could not. Some file systems misreport their free space, so this tries a write.
 */
export async function requireRoom(userDataFolder: string): Promise<void> {
  await withScratchFolder(userDataFolder, (folder) =>
    writeFile(join(folder, 'probe'), randomBytes(PROBE_BYTES)),
  ).catch((error: NodeJS.ErrnoException) => {
    if (isFull(error)) throw error
  })
}

/** Whether so much can be written, as far as the file system tells. Some tell nothing. */
export async function hasRoomFor(bytes: number, folder: string): Promise<boolean> {
  const { blocks, bavail, bsize } = await statfs(folder)
  return blocks === 0 || bavail * bsize >= bytes
}

/** What to tell the user of a failure to start. */
export function startFailureText(error: Error, userDataFolder: string): string {
  if (!isUnwritable(error)) return error.message
  return `Unable to write to ${userDataFolder}. It may be full or read-only. (${error.message})`
}
