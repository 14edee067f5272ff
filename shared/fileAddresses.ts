// The addresses under which the host serves local files to the window.
import { FILES_PATH, FILES_SCHEME } from './config/addresses'

type MediaTable = 'mediaFilesV1' | 'mediaFilesV2'

/** Where a media file lies in the encrypted store. */
export interface StoredMedia {
  table: MediaTable
  linkedAccountId: string
  name: string
  /** Added on this computer and not uploaded yet. */
  incoming: boolean
}

/** The local journal's id is empty, which cannot name a folder. */
export function accountFolder(linkedAccountId: string): string {
  return linkedAccountId || 'default'
}

function storeRoute(route: string, { table, linkedAccountId, incoming }: StoredMedia): string {
  const tree = incoming ? 'incoming-' : ''
  return `${FILES_SCHEME}${tree}${route}/${table}/${accountFolder(linkedAccountId)}`
}

/** The file itself: a picture to show, a video or sound to play. */
export function mediaAddress(media: StoredMedia): string {
  return `${storeRoute('fetch', media)}/${media.name}`
}

export interface StoredMediaPath {
  incoming: boolean
  segments: string[]
}

/** Undoes `mediaAddress`. */
export function storedMediaPath(address: string): StoredMediaPath | undefined {
  if (!address.startsWith(FILES_SCHEME)) return undefined
  const [route, ...segments] = address.slice(FILES_SCHEME.length).split('/')
  const isStored = (route === 'fetch' || route === 'incoming-fetch') && segments.length === 3
  return isStored ? { incoming: route === 'incoming-fetch', segments } : undefined
}

/** The short side of a reduced picture, in pixels: two for tiles on a dense screen, one that fills a window. */
export const REDUCED_SIDES = { small: 320, medium: 800, large: 2160 }

export type ReducedSize = keyof typeof REDUCED_SIDES

/** The picture itself where it cannot be reduced. */
export function reducedPictureAddress(address: string, size: ReducedSize): string {
  return `${address}?size=${size}`
}

/** A video's first frame or a sound's cover; not found when there is none. */
export function mediaThumbnailAddress(media: StoredMedia): string {
  return `${storeRoute('thumbnail', media)}/?name=${encodeURIComponent(media.name)}`
}

/** A downloaded size variant of an uploaded second-generation file. */
export function variantAddress(
  linkedAccountId: string,
  size: 'small' | 'medium' | 'large' | 'original',
  name: string,
): string {
  return `${FILES_SCHEME}thumbnail2/mediaFilesV2/${linkedAccountId}/${size}/${name}`
}

/** The short side of a photo on paper: 300 dots per inch across a page. */
export const PAGE_SIDE = 1410

/** A picture no larger than a page can print. */
export function pagePictureAddress(address: string): string {
  return `${address}?size=page`
}

export function coachProgramPictureAddress(programId: string): string {
  return `${FILES_SCHEME}coach-program-thumbnail/${programId}`
}

export function coachAuthorPictureAddress(programId: string): string {
  return `${FILES_SCHEME}coach-program-author-thumbnail/${programId}/author`
}

export const WALLPAPER_ADDRESS = `${FILES_SCHEME}lockscreen-wallpaper`

/** A picked or recorded file. For video and sound this shows the thumbnail where there is one. */
export function editorFileAddress(name: string): string {
  return `${FILES_SCHEME}editor/${name}`
}

/** Only names a file of an import's work folder; it is never served. */
export function importerFileAddress(linkedAccountId: string, name: string): string {
  return `${FILES_SCHEME}importer/${linkedAccountId}/${name}`
}

/** The form of an address that `fetch()` accepts in a page or worker at `location`. */
export function fetchableAddress(address: string, location?: { protocol: string; origin: string }) {
  const isStockBrowser = location?.protocol === 'http:'
  if (!isStockBrowser || !address.startsWith(FILES_SCHEME)) return address
  return location.origin + FILES_PATH + address.slice(FILES_SCHEME.length)
}
