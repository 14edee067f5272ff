import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { join } from 'node:path'

/** Lends `work` an empty folder. It lies in `cachedFiles`, which is also swept after a crash. */
export async function withScratchFolder<T>(
  userDataFolder: string,
  work: (folder: string) => Promise<T>,
): Promise<T> {
  const parent = join(userDataFolder, 'cachedFiles')
  await mkdir(parent, { recursive: true })
  const folder = await mkdtemp(join(parent, 'scratch-'))
  try {
    return await work(folder)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
