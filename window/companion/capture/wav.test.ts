/*
 * Checks the WAV encoder byte by byte and sample by sample, on small made-up sounds.
 */
import { expect, test } from 'vitest'
import { encodeWav } from './wav'

const sound = (sampleRate: number, ...channels: number[][]) => ({
  sampleRate,
  length: channels[0]?.length ?? 0,
  numberOfChannels: channels.length,
  getChannelData: (index: number) => Float32Array.from(channels[index] ?? []),
})
const samplesOf = (wav: ArrayBuffer) => [...new Int16Array(wav, 44)]

test('the header describes mono PCM of 16 bits', () => {
  // Two samples take 4 bytes, so the file has 48 and the RIFF size is 40, or 0x28.
  const header = new Uint8Array(encodeWav(sound(48_000, [0, 0]), 1000), 0, 44)
  expect(String.fromCharCode(...header)).toBe(
    'RIFF\x28\0\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\x80\xbb\0\0\0\x77\x01\0\x02\0\x10\0data\x04\0\0\0',
  )
})

test('channels are mixed and clamped', () => {
  // The means are -1, 1, 0.5 and 3. Half of 32767 loses its fraction, 3 is clamped to 1, and NaN
  // as the duration keeps everything.
  const stereo = sound(10, [-1, 1, 1, 3], [-1, 1, 0, 3])
  expect(samplesOf(encodeWav(stereo, NaN))).toEqual([-32768, 32767, 16383, 32767])
})

test('the warm-up is cut off the front, but for a tenth of a second', () => {
  // At 10 samples a second, 200 ms and the allowance of 100 ms make three samples.
  expect(samplesOf(encodeWav(sound(10, [1, 1, 0, -1, -1]), 200))).toEqual([0, -32768, -32768])
})
