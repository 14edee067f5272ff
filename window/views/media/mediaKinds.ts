import { t } from '@window/services/i18n'

interface Typed {
  mimeType: string
}

const filesNamed = (ext: string) => t('saveDialog.filterNameExt', { ext })

export const MEDIA_TYPES = [
  { type: 'image', icon: 'mdi-image', name: () => t('imageTypes.photo') },
  { type: 'gif', icon: 'mdi-file-gif-box', name: () => filesNamed('GIF') },
  { type: 'video', icon: 'mdi-filmstrip', name: () => filesNamed('MP4/MOV') },
  { type: 'audio', icon: 'mdi-music-note', name: () => filesNamed('MP3') },
] as const

export function mediaTypeOf({ mimeType }: Typed): string | undefined {
  return mimeType === 'image/gif' ? 'gif' : mimeType.split('/')[0]
}

export const CATEGORIES = ['photo', 'illustration', 'screenshot', 'document', 'receipt'] as const
type Category = (typeof CATEGORIES)[number]

/**
 * A guess from the format, which is all that a record tells: cameras write JPEG and HEIC, screen
 * captures are PNG. Nothing tells a receipt, and videos and sounds have no category.
 */
export function categoryOf({ mimeType }: Typed): Category | undefined {
  if (/^image\/(?:jpe?g|hei[cf])$/.test(mimeType)) return 'photo'
  if (mimeType === 'image/png') return 'screenshot'
  if (mimeType.startsWith('image/')) return 'illustration'
  return /^(?:video|audio)\//.test(mimeType) ? undefined : 'document'
}
