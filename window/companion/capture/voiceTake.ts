/**
 * Records a media stream in the first format the browser supports and collects the sound in small
 * chunks. These can be joined at any moment with `soFar`, or completely with `finish`.
 */
const SLICE_MS = 250
const BITS_PER_SECOND = 96_000
const RECORDER_TYPES = [
  'audio/webm;codecs=opus',
  'audio/ogg;codecs=opus',
  'audio/mp4;codecs=mp4a.40.2',
  'audio/mp4',
  'audio/webm',
]

/** Starts recording a stream. The take also ends by itself when the stream does. */
export function startVoiceTake(stream: MediaStream) {
  const mimeType = RECORDER_TYPES.find((type) => MediaRecorder.isTypeSupported(type))
  const recorder = new MediaRecorder(stream, { mimeType, audioBitsPerSecond: BITS_PER_SECOND })
  const chunks: Blob[] = []
  // `soFar` joins the chunks from the very first, because later ones cannot be decoded without the
  // container's header.
  recorder.ondataavailable = ({ data }) => chunks.push(data)

  // A listener of its own, as `onstop` is taken below. It is added before the start, so an early
  // end is noticed too.
  const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve))
  const started = new Promise((resolve, reject) => {
    recorder.onstart = resolve
    // Once `started` has resolved, a later rejection has no effect.
    recorder.onerror = recorder.onstop = () => reject(new Error('media_recorder_error'))
  })
  recorder.start(SLICE_MS)

  const soFar = () => new Blob(chunks, { type: mimeType ?? 'audio/webm' })

  async function finish(): Promise<Blob> {
    recorder.stop()
    // The recorder delivers its last chunk before the stop event, so nothing is missing
    // afterwards.
    await stopped
    return soFar()
  }

  return { started, soFar, finish }
}

export type VoiceTake = ReturnType<typeof startVoiceTake>
