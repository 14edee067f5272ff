import { mediaAddress, mediaThumbnailAddress, type StoredMedia } from '@shared/fileAddresses'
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

/** Where the file lies on this computer, unless it is one that the server holds. */
export function storedMedia(file: MediaFileV1 | ShownMediaFileV2): StoredMedia {
  const { linkedAccountId } = file
  return isMediaFileV1(file)
    ? { table: 'mediaFilesV1', linkedAccountId, name: file.name, incoming: !file.googleFId }
    : { table: 'mediaFilesV2', linkedAccountId, name: file.fileName ?? '', incoming: true }
}

/** The picture itself, a video's first frame or a sound's cover. */
export function storedPicture(file: MediaFileV1 | ShownMediaFileV2): string {
  const address = file.mimeType.startsWith('image/') ? mediaAddress : mediaThumbnailAddress
  return address(storedMedia(file))
}

export async function pictureOfV2(
  file: ShownMediaFileV2,
  _size: VariantSize,
  _displayOnly = false,
): Promise<string | null> {
  if (file.displayUrl) return file.displayUrl
  return file.externalId ? null : storedPicture(file)
}
