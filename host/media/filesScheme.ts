import { open, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { SchemeHandler } from '@host/platform/web'
import { FILES_SCHEME } from '@shared/config/addresses'
import { REDUCED_SIDES, type ReducedSize } from '@shared/fileAddresses'
import { hasPictureStart, isEndlessPicture } from '@shared/html/endlessPicture'
import { fileResponse, notFound, pictureResponse } from './fileResponse'
import { editorSegments, exists, type EncryptedTree } from './folders'
import type { MediaStore } from './mediaStore'
import { ReducedPictures, UndrawablePicture } from './reducedPictures'
import type { Thumbnails } from './thumbnails'

interface Route {
  /** How many segments follow the route's name. */
  segments: number
  /** What the console calls the thing that could not be fetched. */
  subject?: string
  /** The path of the file to serve, or a picture made for this request. */
  find(segments: string[], query: URLSearchParams): Promise<string | Buffer | null>
}

async function pictureIn(folder: string): Promise<string | null> {
  if (!(await exists(folder))) return null
  const names = (await readdir(folder)).filter((name) => name.indexOf('.') > 0)
  const name = names.findLast((name) => /\.(jpe?g|png|gif|webp|bmp)$/i.test(name)) ?? names.at(-1)
  return name ? join(folder, name) : null
}

/** A still picture that cannot be reduced is shown as it is. */
function showItself(error: unknown): void {
  if (error instanceof UndrawablePicture) throw error
  console.error(error)
}

/** Whatever its name, the browser would load what the list names from the web. */
const PLAYLIST = /^#EXTM3U/

/** Only pictures are read whole: a film is prepared at each seek. */
async function isShowable(path: string): Promise<boolean> {
  const file = await open(path)
  try {
    const { buffer } = await file.read(Buffer.alloc(12), 0, 12, 0)
    if (PLAYLIST.test(buffer.toString('latin1'))) return false
    return !hasPictureStart(buffer) || !isEndlessPicture(await file.readFile())
  } finally {
    await file.close()
  }
}

const isReducedSize = (size: string | null): size is ReducedSize =>
  size !== null && Object.hasOwn(REDUCED_SIDES, size)

function createRoutes(store: MediaStore, thumbnails: Thumbnails): Record<string, Route> {
  const pictures = new ReducedPictures(store)

  async function findMedia(tree: EncryptedTree, segments: string[], query: URLSearchParams) {
    const size = query.get('size')
    const reduced =
      size === 'page'
        ? await pictures.forPage(tree, segments).catch(console.error)
        : isReducedSize(size) && (await pictures.find(tree, segments, size).catch(showItself))
    return reduced || store.plainCopy(tree, segments, query.has('reload'))
  }

  const media = (tree: EncryptedTree): Route => ({
    segments: 3,
    find: (segments, query) => findMedia(tree, segments, query),
  })

  const thumbnail = (tree: EncryptedTree): Route => ({
    segments: 3,
    subject: 'thumbnail',
    async find(segments, query) {
      const prefixes = segments.slice(0, 2)
      const name = query.get('name') ?? ''
      if (!(await store.has(tree, [...prefixes, name]))) return null
      const plainFile = () => store.plainCopy(tree, [...prefixes, name])
      return thumbnails.generateMediaThumbnail({ prefixes, name, plainFile })
    },
  })

  const coachPicture = (segments: number): Route => ({
    segments,
    subject: 'coach-program-thumbnail',
    find: (folders) => pictureIn(store.path('coachFiles', folders)),
  })

  async function editorFile([name = '']: string[], query: URLSearchParams) {
    const segments = editorSegments(name)
    const plainFile = () => store.plainCopy('draftFiles', segments)
    if (!/\.(mp4|mp3|mov)$/.test(name)) return media('draftFiles').find(segments, query)
    const picture = await thumbnails
      .generateMediaThumbnail({ prefixes: ['editor'], name, plainFile })
      .catch(console.error)
    return picture ?? plainFile()
  }

  return {
    fetch: media('files'),
    'incoming-fetch': media('incomingFiles'),
    thumbnail: thumbnail('files'),
    'incoming-thumbnail': thumbnail('incomingFiles'),
    thumbnail2: {
      segments: 4,
      subject: 'thumbnail2',
      find: ([, ...variant], query) =>
        findMedia('thumbnailFiles', ['mediaFilesV2', ...variant], query),
    },
    'coach-program-thumbnail': coachPicture(1),
    'coach-program-author-thumbnail': coachPicture(2),
    'lockscreen-wallpaper': {
      segments: 1,
      subject: 'lockscreen wallpaper',
      find: () => pictureIn(store.path('wallpaperFiles')),
    },
    editor: { segments: 1, subject: 'editor thumbnail', find: editorFile },
  }
}

/** Segments are taken as they stand, without percent-decoding. */
function parseAddress(url: string) {
  const [path = '', ...query] = url.slice(FILES_SCHEME.length).split('?')
  // Not every runtime gives an address without a path its final "/".
  const [name = '', first = '', ...rest] = path.trim().split('/')
  return { name, segments: [first, ...rest], query: new URLSearchParams(query.join('?')) }
}

export function filesSchemeHandler(store: MediaStore, thumbnails: Thumbnails): SchemeHandler {
  const routes = new Map(Object.entries(createRoutes(store, thumbnails)))

  return async (request) => {
    const { name, segments, query } = parseAddress(request.url)
    const route = routes.get(name)
    if (route?.segments !== segments.length) return notFound()
    const isPreparing = request.method === 'HEAD'
    // Nothing is kept of these, so they would be made twice.
    if (isPreparing && query.get('size') === 'page') return new Response()
    try {
      const found = await route.find(segments, query)
      if (!found) return notFound()
      if (typeof found !== 'string') return pictureResponse(found)
      // An element is to show it. Whoever uploads or saves it asks for it at once.
      if (isPreparing) return (await isShowable(found)) ? new Response() : notFound()
      return await fileResponse(found, request.headers.get('Range'))
    } catch (error) {
      const subject = route.subject ? `${route.subject} ` : ''
      console.error(`Unable to fetch ${subject}in rideva-file://`, error)
      return notFound()
    }
  }
}
