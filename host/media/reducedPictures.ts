import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { PAGE_SIDE, REDUCED_SIDES, type ReducedSize } from '@shared/fileAddresses'
import { isEndlessPicture } from '@shared/html/endlessPicture'
import type { EncryptedTree } from './folders'
import { reducedSegments, type MediaStore } from './mediaStore'
import { drawPicture } from './pictures/drawPicture'
import { TileQueue } from './tileQueue'

/** The library reads no BMP. */
const REDUCIBLE = /\.(jpe?g|png|gif|webp)$/i
/** In its first bytes, since the name may lie. */
const MAY_MOVE = /^(?:GIF8|RIFF[^]{4}WEBP)/

/** A photo with more takes the window seconds, and each tile draws it anew. */
const MAX_TILE_PIXELS = 100_000_000

/** The window is not to try what even the library cannot draw, if it moves or is huge. */
export class UndrawablePicture extends Error {}

/** Reduced copies of photos for the window. Each is made once and kept in the store until its photo goes. */
export class ReducedPictures {
  private readonly making = new TileQueue(2)
  /** Not tried again before the next start: one may have kept all others waiting for a minute. */
  private readonly unreduced = new Map<string, 'shown' | 'hidden'>()

  constructor(private readonly store: MediaStore) {}

  /** The path of the plain copy; null for a file that cannot be reduced. */
  async find(tree: EncryptedTree, segments: string[], size: ReducedSize): Promise<string | null> {
    if (!REDUCIBLE.test(segments.at(-1) ?? '')) return null
    const photo = segments.join('/')
    const target = reducedSegments(segments, size)
    const stored = () => this.store.plainCopy('thumbnailFiles', target)

    const make = async () => {
      const known = this.unreduced.get(photo)
      if (known === 'hidden') throw new UndrawablePicture(photo)
      const stream = known ? null : await this.store.read(tree, segments)
      if (!stream) return null
      const bytes = await buffer(stream)
      if (isEndlessPicture(bytes)) {
        this.unreduced.set(photo, 'hidden')
        throw new UndrawablePicture(photo)
      }
      const mayMove = MAY_MOVE.test(bytes.toString('latin1', 0, 12))
      const drawn = drawPicture('reduced', bytes, REDUCED_SIDES[size])
      const picture = await drawn.catch(async (error: unknown) => {
        const pixels = await drawPicture('pixels', bytes).catch(() => 0)
        const isHidden = mayMove || pixels > MAX_TILE_PIXELS
        this.unreduced.set(photo, isHidden ? 'hidden' : 'shown')
        throw isHidden ? new UndrawablePicture(photo, { cause: error }) : error
      })
      if (!picture) {
        this.unreduced.set(photo, 'shown')
        return null
      }
      await this.store.write('thumbnailFiles', target, Readable.from([picture]))
      // The photo may have been deleted meanwhile.
      if (!(await this.store.has(tree, segments))) await this.store.delete('thumbnailFiles', target)
      return stored()
    }
    return this.making.findOrMake(target.join('/'), stored, make)
  }

  /** For an export, which reads a year of photos once: nothing is kept of them. */
  async forPage(tree: EncryptedTree, segments: string[]): Promise<Buffer | null> {
    // Other formats hold drawings and text, whose edges would blur.
    if (!/\.jpe?g$/i.test(segments.at(-1) ?? '')) return null
    const bytes = await this.store.read(tree, segments)
    return bytes && drawPicture('reduced', await buffer(bytes), PAGE_SIDE, 85)
  }
}
