/**
 * Wraps captured content in a file named after its kind and the moment, such as
 * zuzo-photo-2024-05-01T09-30-00-000Z.jpg.
 */
const KINDS = {
  recording: { name: 'recording', extension: 'wav', type: 'audio/wav' },
  /** As the browser records it. */
  unfinishedRecording: { name: 'recording', extension: 'webm', type: 'audio/webm' },
  photo: { name: 'photo', extension: 'jpg', type: 'image/jpeg' },
}

export function capturedFile(kind: keyof typeof KINDS, content: BlobPart): File {
  const { name, extension, type } = KINDS[kind]
  // Colons are not allowed in file names on Windows.
  const time = new Date().toISOString().replace(/[:.]/g, '-')
  return new File([content], `zuzo-${name}-${time}.${extension}`, { type })
}
