import { chmod, stat } from 'node:fs/promises'

/**
 * Takes the access rights of other users from what is there. A backup that was copied back from a stick, or
 * unpacked, has come without its own.
 */
export async function closeToOthers(path: string): Promise<void> {
  try {
    await chmod(path, (await stat(path)).mode & 0o700)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') console.warn(error)
  }
}
