import { pdfAttachmentNames, typedTextOf } from '../../composer/messageFormat'
import type { Thumbnail } from '../../conversation/sentPreviews'
import { MAX_ATTACHMENTS, type ZuzoMessage } from '../../core/records'

export interface ImagePreview extends Thumbnail {
  placeholder?: string
}

function attachmentsOf({ attachmentMetadata }: ZuzoMessage, wanted: 'image' | 'audio') {
  return attachmentMetadata.filter(({ kind }) => kind === wanted)
}

function messageImagePreviews(message: ZuzoMessage, thumbnails: Thumbnail[]): ImagePreview[] {
  const images = attachmentsOf(message, 'image')
  const served = message.previewAttachments.map(({ url }, index) => ({
    src: url,
    name: images[index]?.name ?? '',
    placeholder: thumbnails[index]?.src ?? images[index]?.preview,
  }))
  const inline = images.flatMap(({ name, preview }) => (preview ? { name, src: preview } : []))
  const previews = [served, inline].find((list) => list.length > 0) ?? thumbnails
  return previews.slice(0, MAX_ATTACHMENTS)
}

function messageTranscription(message: ZuzoMessage): string {
  const ofClips = attachmentsOf(message, 'audio').flatMap((clip) => clip.transcription ?? [])
  return message.transcription ?? ofClips.join('\n')
}

/** The service heads each clip's words with the file's name, which has a chip of its own. */
function displayedTranscription(transcription: string, audioNames: string[]): string {
  const headings = audioNames.map((name) => `${name}:`)
  const lines = transcription.split('\n').filter((line) => !headings.includes(line.trim()))
  return lines
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

/** What the bubble of a user's message shows, given what this page remembers of sending it. */
export function userMessageContent(
  message: ZuzoMessage,
  thumbnails: Thumbnail[] = [],
  sentAudioNames: string[] = [],
) {
  const named = attachmentsOf(message, 'audio').flatMap(({ name }) => name || [])
  const audioNames = named.length > 0 ? named : sentAudioNames
  const pdfNames = pdfAttachmentNames(message.text)
  const transcription = messageTranscription(message)
  const typed = typedTextOf(message.text)
  const spoken = displayedTranscription(transcription, audioNames)
  // The text of a voice message may become its transcription, which must not show twice.
  const isSpoken = [transcription, spoken].includes(typed.trim())
  return {
    text: isSpoken ? '' : typed,
    transcription: spoken,
    imagePreviews: messageImagePreviews(message, thumbnails),
    pdfNames,
    audioNames,
    attachmentCount: message.attachmentCount ?? (message.imageCount ?? 0) + pdfNames.length,
  }
}
