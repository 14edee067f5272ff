import {
  mediaAddress,
  mediaThumbnailAddress,
  reducedPictureAddress,
  type ReducedSize,
  type StoredMedia,
} from '@shared/fileAddresses'
import type { MediaFileV1, MediaFileV2 } from '@shared/journal/records'

export type MediaFile = MediaFileV1 | MediaFileV2
export type VariantSize = 'small' | 'medium' | 'large' | 'original'

/** A file row, or the like of one made from a service's answer. */
export type ShownMediaFileV2 = Pick<MediaFileV2, 'linkedAccountId' | 'externalId' | 'mimeType'> & {
  id: number | string
  fileName?: string
  ext?: string
  displayUrl?: string
}

export function isMediaFileV1(file: MediaFile | ShownMediaFileV2): file is MediaFileV1 {
  return 'mId' in file
}

const OTHER_SOUNDS = /^\.(?:aac|flac|m4a|og[ag]|opus|wav)$/

/** Imports also bring in sounds in formats that are stored without a type of their own. */
export const mediaKind = ({ mimeType, ext }: Pick<MediaFile, 'mimeType' | 'ext'>) =>
  OTHER_SOUNDS.test(ext) ? 'audio' : mimeType.split('/')[0]!

/** Imports bring in files of any kind, which can only be saved elsewhere and opened there. */
export const isPlainFile = (file: Pick<MediaFile, 'mimeType' | 'ext'>) =>
  !['image', 'video', 'audio'].includes(mediaKind(file))

/** Where the file lies on this computer, unless it is one that the server holds. */
export function storedMedia(file: MediaFileV1 | ShownMediaFileV2): StoredMedia {
  const { linkedAccountId } = file
  return isMediaFileV1(file)
    ? { table: 'mediaFilesV1', linkedAccountId, name: file.name, incoming: !file.googleFId }
    : { table: 'mediaFilesV2', linkedAccountId, name: file.fileName ?? '', incoming: true }
}

/** The picture itself, a video's first frame or a sound's cover. */
export function storedPicture(
  file: MediaFileV1 | ShownMediaFileV2,
  size: VariantSize = 'original',
): string {
  const media = storedMedia(file)
  if (!file.mimeType.startsWith('image/')) return mediaThumbnailAddress(media)
  const address = mediaAddress(media)
  return size === 'original' ? address : reducedPictureAddress(address, size)
}

/** The sync clients are large, and the local journal never needs them. */
async function addressOfV2(file: ShownMediaFileV2, size: VariantSize): Promise<string | null> {
  const { mediaFileV2Address } = await import('@window/accounts/remote/remoteMedia')
  return mediaFileV2Address({ fileName: '', ...file }, size)
}

async function addressOnServer(file: ShownMediaFileV2, size: VariantSize): Promise<string | null> {
  const { displayAddress } = await import('@window/accounts/remote/remoteMedia')
  return displayAddress(file, size)
}

export async function pictureOfV2(
  file: ShownMediaFileV2,
  size: VariantSize,
  displayOnly = false,
): Promise<string | null> {
  if (file.displayUrl) return file.displayUrl
  if (!file.externalId) return storedPicture(file, size)
  const staysRemote = displayOnly && file.linkedAccountId.startsWith('sync-')
  if (staysRemote) return addressOnServer(file, size)
  const address = await addressOfV2(file, size)
  return address && size !== 'original' ? drawableAddress(address, size) : address
}

/** Phones take photos of up to 200 megapixels, and the window stands still while it draws one. */
const MAX_SHOWN_PIXELS = { small: 4_000_000, medium: 4_000_000, large: 25_000_000 }

/** A page draws even the part of a picture that has arrived, so this is asked before it is in the page. */
async function pixelsAt(address: string): Promise<number> {
  const picture = new Image()
  const read = new Promise((resolve) => (picture.onload = picture.onerror = resolve))
  picture.src = address
  await read
  return picture.naturalWidth * picture.naturalHeight
}

/** A server may give the photo itself as its small copy. */
async function drawableAddress(address: string, size: ReducedSize): Promise<string> {
  const isReduced = address.includes('?')
  const isShown = isReduced || (await pixelsAt(address)) <= MAX_SHOWN_PIXELS[size]
  return isShown ? address : reducedPictureAddress(address, size)
}

/** A picture large enough to fill the window, or the video or sound itself. */
export async function fullSizeAddress(file: MediaFile): Promise<string | null> {
  const isPicture = file.mimeType.startsWith('image/')
  const address = await fullSizeFile(file)
  return address && isPicture ? drawableAddress(address, 'large') : address
}

/** Fetches what only the journal's server has. */
export function fullSizeFile(file: MediaFile): Promise<string | null> {
  if (isMediaFileV1(file) || !file.externalId)
    return Promise.resolve(mediaAddress(storedMedia(file)))
  const isStill = file.mimeType.startsWith('image/') && file.mimeType !== 'image/gif'
  return addressOfV2(file, isStill ? 'large' : 'original').catch(() => null)
}
