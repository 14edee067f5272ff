const KINDS = {
  recording: { extension: 'wav', type: 'audio/wav' },
  photo: { extension: 'jpg', type: 'image/jpeg' },
}

export function capturedFile(kind: keyof typeof KINDS, content: BlobPart): File {
  const { extension, type } = KINDS[kind]
  const time = new Date().toISOString().replace(/[:.]/g, '-')
  return new File([content], `zuzo-${kind}-${time}.${extension}`, { type })
}
