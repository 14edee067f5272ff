import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { safeSegment } from '@host/disk/safeSegment'

export const ENCRYPTED_TREES = ['files', 'incomingFiles', 'thumbnailFiles', 'draftFiles'] as const

export type EncryptedTree = (typeof ENCRYPTED_TREES)[number]
export type Tree = EncryptedTree | 'cachedFiles' | 'coachFiles' | 'wallpaperFiles' | 'logFiles'

/** The new files of the open entry, which wait in `draftFiles` for its save. */
export const editorSegments = (name: string) => ['editor', name]

/** A path within one top folder of the user's data. Throws for a segment that would leave it. */
export function treePath(userDataFolder: string, tree: Tree, ...segments: string[]): string {
  return join(userDataFolder, tree, ...segments.map(safeSegment))
}

/** Work files are named to the window by an address, of which only this part counts. */
export function lastSegment(pathOrAddress: string): string {
  return pathOrAddress.split(/[/\\]/).at(-1) ?? ''
}

/** Only absence gives false: a file that cannot be examined is an error. */
export async function exists(path: string): Promise<boolean> {
  try {
    await stat(path)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return false
    throw error
  }
}

export function removeTree(path: string): Promise<void> {
  return rm(path, { recursive: true, force: true, maxRetries: 3 })
}
