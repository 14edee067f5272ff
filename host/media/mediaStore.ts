import { createCipheriv, createDecipheriv } from 'node:crypto'
import { chmod, copyFile, link, mkdir, rename, rm, stat } from 'node:fs/promises'
import { basename, dirname, extname } from 'node:path'
import type { HostContext } from '@host/app/context'
import { writeAtomically } from '@host/disk/writeAtomically'
import { REDUCED_SIDES } from '@shared/fileAddresses'
import {
  copyThroughCipher,
  decryptToCache,
  fileBytes,
  isCipherFailure,
  throughCipher,
} from './byteStreams'
import type { Bytes } from './byteStreams'
import { exists, removeTree, treePath, type EncryptedTree, type Tree } from './folders'
import { KeyedQueue } from './keyedQueue'

/** The prefixes and the name of a file, below a tree. */
type Segments = string[]

const AT_REST_CIPHER = 'aes-256-cbc'

const REDUCED = 'reduced-'

/** Where in `thumbnailFiles` the reduced copy of a picture lies. */
export function reducedSegments(segments: Segments, size: string): Segments {
  return segments.toSpliced(-1, 0, REDUCED + size)
}

/** Where in `thumbnailFiles` the picture of a sound or video lies; null for any other file. */
export function thumbnailSegments(segments: Segments): Segments | null {
  const name = segments.at(-1) ?? ''
  const extension = extname(name).toLowerCase()
  if (!['.mp3', '.mp4', '.mov'].includes(extension)) return null
  return segments.with(-1, `${basename(name, extension)}.jpg`)
}

/** A plain copy that nobody has asked for in this time is made anew when someone does. */
const COPY_LASTS_MS = 10 * 60_000

interface PlainCopy {
  /** Which version of which file it was made from: the trees share their copies. */
  origin: string
  expiry: NodeJS.Timeout
}

/**
 * The media of all journals, encrypted at rest. A file that is shown gets a plain copy under the
 * same segments in `cachedFiles`, which lasts until the file changes or has not been asked for in a
 * while, and at most until the host quits.
 */
export class MediaStore {
  private readonly copying = new KeyedQueue(4)
  private readonly plainCopies = new Map<string, PlainCopy>()
  private isOver = false

  constructor(private readonly context: Pick<HostContext, 'userDataFolder' | 'secrets'>) {}

  path(tree: Tree, segments: Segments = []): string {
    return treePath(this.context.userDataFolder, tree, ...segments)
  }

  has(tree: EncryptedTree, segments: Segments): Promise<boolean> {
    return exists(this.path(tree, segments))
  }

  /** An existing file is replaced only once the new one is complete. */
  async write(tree: EncryptedTree, segments: Segments, bytes: Bytes): Promise<void> {
    const { fileSystemEncryptionKey: key, fileSystemEncryptionIV: iv } = this.context.secrets
    const cipher = createCipheriv(AT_REST_CIPHER, key, iv)
    await copyThroughCipher(bytes, this.path(tree, segments), cipher)
    await this.dropCopies(tree, segments)
  }

  /** The file's plain bytes; null when it is not stored. */
  async read(tree: EncryptedTree, segments: Segments): Promise<Bytes | null> {
    const source = this.path(tree, segments)
    return (await exists(source)) ? throughCipher(fileBytes(source), this.decipher()) : null
  }

  /** The path of the file's plain copy; null when the file is not stored. */
  plainCopy(tree: EncryptedTree, segments: Segments, reload = false): Promise<string | null> {
    const source = this.path(tree, segments)
    const copy = this.path('cachedFiles', segments)
    return this.copying.addQueue(copy, async () => {
      if (this.isOver || !(await exists(source))) return null
      const { ino, size, mtimeMs } = await stat(source)
      const origin = `${ino} ${size} ${mtimeMs}`
      const known = this.plainCopies.get(copy)
      clearTimeout(known?.expiry)
      if (reload || known?.origin !== origin || !(await exists(copy))) {
        try {
          await decryptToCache(source, copy, this.decipher())
        } catch (error) {
          if (tree !== 'thumbnailFiles' || !isCipherFailure(error)) throw error
          // Damaged, or another installation's. Whoever asks makes or fetches it again.
          await rm(source)
          return null
        }
      }
      const expiry = setTimeout(() => void this.dropPlainCopy(segments), COPY_LASTS_MS).unref()
      this.plainCopies.set(copy, { origin, expiry })
      return copy
    })
  }

  /** False when there was nothing to delete. */
  async delete(tree: EncryptedTree, segments: Segments): Promise<boolean> {
    const file = this.path(tree, segments)
    if (!(await exists(file))) return false
    await rm(file)
    await this.dropCopies(tree, segments)
    return true
  }

  /** False when there was nothing to move. */
  async move(
    [fromTree, from]: [EncryptedTree, Segments],
    [toTree, to]: [EncryptedTree, Segments],
  ): Promise<boolean> {
    const source = this.path(fromTree, from)
    const target = this.path(toTree, to)
    if (!(await exists(source))) return false
    await mkdir(dirname(target), { recursive: true })
    await rename(source, target)
    await this.dropCopies(fromTree, from)
    await this.dropCopies(toTree, to)
    return true
  }

  /** False when there was nothing to copy. No stored file changes in place, so a link will do. */
  async copy(
    [fromTree, from]: [EncryptedTree, Segments],
    [toTree, to]: [EncryptedTree, Segments],
  ): Promise<boolean> {
    const source = this.path(fromTree, from)
    if (!(await exists(source))) return false
    await writeAtomically(this.path(toTree, to), (draft) =>
      link(source, draft).catch(() => copyFile(source, draft)),
    )
    await this.dropCopies(toTree, to)
    return true
  }

  /** Tries every tree, and rejects afterwards if any of them stayed. */
  async removeTrees(trees: Tree[], prefixes: Segments = []): Promise<void> {
    const folders = trees.map((tree) => this.path(tree, prefixes))
    const outcomes = await Promise.allSettled(folders.map(removeTree))
    const failures = outcomes.filter((outcome) => outcome.status === 'rejected')
    if (failures.length === 0) return
    const causes = failures.map(({ reason }) => reason)
    throw new AggregateError(causes, 'Some media files could not be removed')
  }

  /** For the quit, which a copy that is still being made would outlast. */
  async endCopies(): Promise<void> {
    this.isOver = true
    await this.copying.settled()
    await this.removeTrees(['cachedFiles'])
  }

  /** Nobody else may read the plain copies, even in a user-data folder that is open to others. */
  async makeCacheFolder(): Promise<void> {
    const folder = this.path('cachedFiles')
    await mkdir(folder, { recursive: true })
    await chmod(folder, 0o700)
  }

  private decipher() {
    const { fileSystemEncryptionKey: key, fileSystemEncryptionIV: iv } = this.context.secrets
    return createDecipheriv(AT_REST_CIPHER, key, iv)
  }

  private async dropCopies(tree: EncryptedTree, segments: Segments): Promise<void> {
    await this.dropPlainCopy(segments)
    if (tree === 'thumbnailFiles' && segments.at(-2)?.startsWith(REDUCED)) return
    const thumbnail = thumbnailSegments(segments)
    const pictures = thumbnail
      ? [thumbnail]
      : Object.keys(REDUCED_SIDES).map((size) => reducedSegments(segments, size))
    for (const picture of pictures)
      await this.delete('thumbnailFiles', picture).catch(console.error)
  }

  /** A copy that the system will not let go is harmless: it is never served again. */
  private async dropPlainCopy(segments: Segments): Promise<void> {
    const copy = this.path('cachedFiles', segments)
    await this.copying.addQueue(copy, async () => {
      clearTimeout(this.plainCopies.get(copy)?.expiry)
      if (this.plainCopies.delete(copy)) await rm(copy, { force: true }).catch(console.error)
    })
  }
}
