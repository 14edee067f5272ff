import { randomBytes } from 'node:crypto'
import { stat, truncate, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { hasRoomFor, isFull } from './unwritable'

const SPARE_BYTES = 8 * 1024 * 1024
const PIECE_BYTES = 64 * 1024

const spareFile = (userDataFolder: string) => join(userDataFolder, 'spareRoom')

/** Sets some megabytes aside, while the disk has plenty, for what is being written once it is full. */
export async function keepSpareRoom(userDataFolder: string): Promise<void> {
  const path = spareFile(userDataFolder)
  const { size } = await stat(path).catch(() => ({ size: 0 }))
  if (size === SPARE_BYTES || !(await hasRoomFor(5 * SPARE_BYTES, userDataFolder))) return
  // Some disks would take no room for zeros.
  await writeFile(path, randomBytes(SPARE_BYTES))
}

async function giveUp(path: string, bytes: number): Promise<boolean> {
  const { size } = await stat(path).catch(() => ({ size: 0 }))
  if (size > 0) await truncate(path, Math.max(0, size - bytes))
  return size > 0
}

/**
 * Writes what would otherwise be lost. On a full disk, that takes the room set aside for it: little by
 * little, since whatever fills the disk may take the rest.
 */
export async function inSpareRoom<T>(userDataFolder: string, write: () => Promise<T>): Promise<T> {
  for (let piece = PIECE_BYTES; ; piece *= 2) {
    try {
      return await write()
    } catch (error) {
      // FFmpeg does not tell why it has failed, and what it wrote is gone by now.
      const needsRoom =
        isFull(error) || !(await hasRoomFor(SPARE_BYTES, userDataFolder).catch(() => true))
      if (!needsRoom || !(await giveUp(spareFile(userDataFolder), piece))) throw error
    }
  }
}
