import { readlink, rm, statfs } from 'node:fs/promises'
import { hostname } from 'node:os'
import { join } from 'node:path'

/** By the numbers that Linux gives them: ext, XFS, Btrfs, F2FS, ZFS, bcachefs, eCryptfs, overlays and tmpfs. */
const LOCAL_FILE_SYSTEMS = [
  0xef53, 0x58465342, 0x9123683e, 0xf2f52010, 0x2fc12fc1, 0xca451a4e, 0xf15f, 0x794c7630,
  0x01021994,
]

/**
 * The browser opens no profile that another computer seems to be using, and a folder that comes from one
 * that has crashed says so for good; so does this computer's own once its name has changed. On a disk of
 * this computer, the application's own lock already tells that nobody uses it.
 */
export async function dropForeignLock(profile: string): Promise<void> {
  const path = join(profile, 'SingletonLock')
  // Some copies of a folder hold a plain file in place of the link, with which the browser would not start either.
  const holder = await readlink(path).catch((error: NodeJS.ErrnoException) =>
    error.code === 'EINVAL' ? '' : null,
  )
  if (holder === null || holder.replace(/-\d+$/, '') === hostname()) return
  const { type } = await statfs(profile)
  if (LOCAL_FILE_SYSTEMS.includes(type)) await rm(path, { force: true })
}
