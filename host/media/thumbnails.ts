import { createReadStream } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import type { HostContext } from '@host/app/context'
import { withScratchFolder } from '@host/disk/scratchFolder'
import { convert } from './ffmpeg'
import { thumbnailSegments, type MediaStore } from './mediaStore'
import { drawPicture } from './pictures/drawPicture'
import { TileQueue } from './tileQueue'

/** A damaged file can keep the reader of its tags busy for hours. */
const TAGS_LIMIT_MS = 10_000

const SIDE = 768

const JPEG_TYPES = ['image/jpeg', 'image/jpg', 'jpg', 'jpeg']

export interface ThumbnailSource {
  prefixes: string[]
  name: string
  /** Asked for only when no thumbnail is stored: it may mean decrypting a whole video. */
  plainFile(): Promise<string | null>
}

/** Reduced, since the window would be held up by a very large one whenever it draws the tile. */
async function jpegCover(mp3: string): Promise<Uint8Array | null> {
  const { parseStream } = await import('music-metadata')
  const file = createReadStream(mp3, { signal: AbortSignal.timeout(TAGS_LIMIT_MS) })
  const { picture = [] } = (await parseStream(file, 'audio/mpeg')).common
  const cover = picture.find(({ format }) => JPEG_TYPES.includes(format.toLowerCase()))
  return cover ? drawPicture('reduced', Buffer.from(cover.data), SIDE) : null
}

/** The pictures that stand for sounds and videos. Each is made once and goes with its file. */
export class Thumbnails {
  private readonly making = new TileQueue(1)

  constructor(
    private readonly context: Pick<HostContext, 'userDataFolder' | 'settings'>,
    private readonly store: MediaStore,
  ) {}

  /** The path of the plain thumbnail; null for a file that has none. */
  async generateMediaThumbnail(source: ThumbnailSource): Promise<string | null> {
    const segments = thumbnailSegments([...source.prefixes, source.name])
    if (!segments) return null
    const isSound = /\.mp3$/i.test(source.name)
    const stored = () => this.store.plainCopy('thumbnailFiles', segments)

    const make = async () => {
      const file = await source.plainFile()
      const picture = file && (await (isSound ? jpegCover(file) : this.frame(file)))
      if (!picture) return null
      await this.store.write('thumbnailFiles', segments, Readable.from([picture]))
      return stored()
    }
    return this.making.findOrMake(segments.join('/'), stored, make)
  }

  private frame(video: string): Promise<Uint8Array> {
    return withScratchFolder(this.context.userDataFolder, async (folder) => {
      const output = join(folder, 'frame.jpg')
      await convert(this.context.settings, {
        input: video,
        inputFormat: 'mov',
        options: ['-vframes', '1', '-an', '-vf', `scale=${SIDE}:-1`, '-ss', '00:00:00.050'],
        output,
        outputFormat: 'mjpeg',
      })
      const frame = await readFile(output)
      if (frame.length === 0) throw new Error('The video has no frame to show')
      return frame
    })
  }
}
