/**
 * Turns a compressed recording into a mono WAV file of 16 bits. `recordingToWav` decodes the blob,
 * and `encodeWav` cuts off the front, mixes the channels and writes the samples behind the header.
 */
const HEADER_BYTES = 44
const TRIM_ALLOWANCE_MS = 100

type Sound = Pick<AudioBuffer, 'sampleRate' | 'length' | 'numberOfChannels' | 'getChannelData'>

/**
 * The view must already have its final size, since both lengths in the header are derived from it.
 * WAV numbers are little-endian, hence `true` in each call.
 */
function writeHeader(view: DataView, sampleRate: number) {
  const text = (offset: number, letters: string) =>
    new Uint8Array(view.buffer).set(new TextEncoder().encode(letters), offset)
  text(0, 'RIFF')
  // The RIFF size leaves out its own field and the four letters before it.
  view.setUint32(4, view.byteLength - 8, true)
  text(8, 'WAVEfmt ')
  view.setUint32(16, 16, true) // The size of the format block
  view.setUint16(20, 1, true) // PCM
  view.setUint16(22, 1, true) // Channels
  view.setUint32(24, sampleRate, true)
  view.setUint32(28, sampleRate * 2, true)
  view.setUint16(32, 2, true) // Bytes per frame
  view.setUint16(34, 16, true) // Bits per sample
  text(36, 'data')
  view.setUint32(40, view.byteLength - HEADER_BYTES, true)
}

/** Mono, 16 bits. Only the end is kept: what precedes `elapsedMs` is the microphone's warm-up. */
export function encodeWav(sound: Sound, elapsedMs: number): ArrayBuffer {
  // At 48,000 samples a second, 20,000 ms become 964,800 samples, allowance included.
  const wanted = Math.ceil((sound.sampleRate * (elapsedMs + TRIM_ALLOWANCE_MS)) / 1000)
  // A sound shorter than wanted is kept whole, as it is when the duration is not a finite number.
  const count = Number.isFinite(wanted) ? Math.min(sound.length, wanted) : sound.length
  const channels = Array.from({ length: sound.numberOfChannels }, (_, index) =>
    sound.getChannelData(index).subarray(sound.length - count),
  )
  const view = new DataView(new ArrayBuffer(HEADER_BYTES + 2 * count))
  writeHeader(view, sound.sampleRate)
  for (let index = 0; index < count; index++) {
    const mean = channels.reduce((sum, samples) => sum + (samples[index] ?? 0), 0) / channels.length
    const sample = Math.max(-1, Math.min(1, mean))
    // 16 bits reach from -32768 to 32767, so each side has its own factor.
    view.setInt16(HEADER_BYTES + 2 * index, sample * (sample < 0 ? 32768 : 32767), true)
  }
  return view.buffer
}

export async function recordingToWav(recording: Blob, elapsedMs: number): Promise<ArrayBuffer> {
  // An offline context decodes without opening the loudspeaker.
  const decoder = new OfflineAudioContext({ length: 1, sampleRate: 48_000 })
  return encodeWav(await decoder.decodeAudioData(await recording.arrayBuffer()), elapsedMs)
}
