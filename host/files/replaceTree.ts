import { mkdir, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { withScratchFolder } from '@host/disk/scratchFolder'
import { treePath, type Tree } from '@host/media/folders'

/**
 * Has `fill` build a new top folder aside. The old one goes only when the new one is ready, and stays
 * when `fill` gives null.
 */
export function replaceTree<T>(
  userDataFolder: string,
  tree: Tree,
  fill: (folder: string, scratch: string) => Promise<T>,
): Promise<T> {
  return withScratchFolder(userDataFolder, async (scratch) => {
    const target = treePath(userDataFolder, tree)
    const fresh = join(scratch, 'new')
    const old = join(scratch, 'old')
    await mkdir(fresh)
    const result = await fill(fresh, scratch)
    if (result === null) return result

    await mkdir(target, { recursive: true })
    await rename(target, old)
    try {
      await rename(fresh, target)
    } catch (error) {
      await rename(old, target)
      throw error
    }
    return result
  })
}
