import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { join } from 'node:path'

/** Lends `work` an empty folder. It lies in `cachedFiles`, which is also swept after a crash. */
export async function withScratchFolder<T>(
  userDataFolder: string,
  work: (folder: string) => Promise<T>,
): Promise<T> {
  const parent = join(userDataFolder, 'cachedFiles')
  // With `recursive`, Node takes a quota that is used up for a missing folder.
  await mkdir(parent).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EEXIST') throw error
  })
  const folder = await mkdtemp(join(parent, 'scratch-'))
  try {
    return await work(folder)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
