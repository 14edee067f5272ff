/**
 * Maps a file name to a MIME type in two steps: `fileExtension` cuts out the extension, and
 * `mimeTypeForExtension` finds its key here and reads the type under the same key in
 * `MediaMimeType`.
 */
export const MediaExtension = {
  JPG: 'jpg',
  JPEG: 'jpeg',
  PNG: 'png',
  GIF: 'gif',
  MP4: 'mp4',
  MP3: 'mp3',
  BMP: 'bmp',
  WEBP: 'webp',
  MOV: 'mov',
  JSON: 'json',
} as const

type MediaKind = keyof typeof MediaExtension

/**
 * `satisfies` stops compilation when a key of `MediaExtension` has no type here.
 */
export const MediaMimeType = {
  JPG: 'image/jpeg',
  JPEG: 'image/jpeg',
  PNG: 'image/png',
  GIF: 'image/gif',
  MP4: 'video/mp4',
  MP3: 'audio/mpeg',
  BMP: 'image/bmp',
  WEBP: 'image/webp',
  MOV: 'video/quicktime',
  JSON: 'application/json',
} as const satisfies Record<MediaKind, string>

/** What may be attached to one entry. */
export const MediaLimits = {
  STATIC_IMAGE_TYPES: ['jpg', 'jpeg', 'png', 'bmp'] as readonly string[],
  ANIMATED_IMAGE_TYPES: ['gif', 'mp4', 'mp3', 'mov'] as readonly string[],
  MAX_MEDIA_FILE_SIZE_MB: 200,
  MEDIA_COUNT_LIMIT: 20,
} as const

/** In lower case and without the dot; a name that has no dot is returned whole. */
export function fileExtension(name: string): string {
  // Only the last dot counts: "a.b.JPG" gives "jpg", and "a." gives "".
  return name.slice(name.lastIndexOf('.') + 1).toLowerCase()
}

/**
 * Matches exactly, so "JPG" or ".jpg" gets the generic type; pass what `fileExtension` returns.
 */
export function mimeTypeForExtension(extension: string): string {
  const kinds = Object.keys(MediaExtension) as MediaKind[]
  const kind = kinds.find((candidate) => MediaExtension[candidate] === extension)
  return kind ? MediaMimeType[kind] : 'application/octet-stream'
}
