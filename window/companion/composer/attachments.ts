/*
 * Turns a chosen file into an attachment for the composer, or rejects with a translated message.
 * `prepareAttachment` copies the bytes first, then picks the kind by MIME type and extension: PDF,
 * then audio, and an image for whatever is left. Images get a small JPEG thumbnail, PDFs their
 * extracted text, and audio only its content type.
 */
import { t } from '@window/services/i18n'

export const MAX_FILE_BYTES = 10 * 1024 * 1024
const THUMBNAIL_SIDE = 512
const IMAGE_TYPES = ['image/jpeg', 'image/png', 'image/webp']
const AUDIO_TYPES = new Map([
  ['.mp3', 'audio/mpeg'],
  ['.oga', 'audio/ogg'],
  ['.ogg', 'audio/ogg'],
  ['.wav', 'audio/wav'],
  ['.m4a', 'audio/mp4'],
  ['.aac', 'audio/aac'],
  ['.webm', 'audio/webm'],
])

/**
 * Extensions are listed beside the MIME types. The Set drops the second audio/ogg, which two
 * extensions share.
 */
export const ACCEPTED_FILES = [
  ...IMAGE_TYPES,
  'application/pdf',
  '.pdf',
  ...new Set(AUDIO_TYPES.values()),
  ...AUDIO_TYPES.keys(),
].join(',')

export type ComposerAttachment = { id: string; name: string; file: File; contentType: string } & (
  | { kind: 'image'; thumbnail: string }
  | { kind: 'pdf'; text: string; pages: number }
  | { kind: 'audio' }
)

async function prepareImageAttachment(file: File) {
  if (!IMAGE_TYPES.includes(file.type)) throw new Error(t('zuzo.errors.invalidImageFile'))
  const picture = await createImageBitmap(file).catch(() => {
    throw new Error(t('zuzo.errors.imagePreparationFailed'))
  })
  try {
    // The longer side shrinks to 512 and a smaller picture keeps its size: 2048 by 1024 gives a
    // scale of 0.25, so 512 by 256.
    const scale = Math.min(1, THUMBNAIL_SIDE / Math.max(picture.width, picture.height))
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round(picture.width * scale))
    // A very flat picture would round to a height of 0: 4000 by 2 scales to 0.256, and is drawn 1
    // high.
    canvas.height = Math.max(1, Math.round(picture.height * scale))
    const context = canvas.getContext('2d')!
    // A JPEG has no transparency, and would show a logo's dark letters on black.
    context.fillStyle = 'white'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.drawImage(picture, 0, 0, canvas.width, canvas.height)
    const thumbnail = canvas.toDataURL('image/jpeg', 0.8)
    return { kind: 'image' as const, contentType: file.type, thumbnail }
  } finally {
    // Releases the decoded pixels at once, also when drawing fails.
    picture.close()
  }
}

async function preparePdfAttachment(file: File) {
  const { readPdfPages } = await import('./pdfText')
  // A damaged or locked file has none either.
  const pages = await readPdfPages(file).catch(() => [])
  // Blank pages are left out of the text but still count in `pages`.
  const text = pages.filter(Boolean).join('\n\n')
  if (!text) throw new Error(t('zuzo.errors.pdfNoText'))
  return { kind: 'pdf' as const, contentType: 'application/pdf', text, pages: pages.length }
}

/** What is dropped from a mail or an archive is soon gone from the disk. */
async function copyOf(file: File): Promise<File> {
  const bytes = await file.arrayBuffer().catch(() => {
    throw new Error(t('zuzo.errors.invalidAttachmentFile'))
  })
  return new File([bytes], file.name, { type: file.type })
}

/** Rejects with a text for the user when the file cannot be attached. */
export async function prepareAttachment(source: File): Promise<ComposerAttachment> {
  const file = await copyOf(source)
  const common = { id: crypto.randomUUID(), name: file.name, file }
  // The last dot counts, in lower case: "Song.final.MP3" gives ".mp3", and a name without a dot
  // gives an empty string.
  const extension = /\.[^.]*$/.exec(file.name.toLowerCase())?.[0] ?? ''
  if (file.type === 'application/pdf' || extension === '.pdf') {
    return { ...common, ...(await preparePdfAttachment(file)) }
  }
  if (file.type.startsWith('audio/') || AUDIO_TYPES.has(extension)) {
    // A known extension decides over the type that the file reports; that type serves only for
    // audio with an unlisted extension.
    return { ...common, kind: 'audio', contentType: AUDIO_TYPES.get(extension) ?? file.type }
  }
  return { ...common, ...(await prepareImageAttachment(file)) }
}
