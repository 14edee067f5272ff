/*
 * Checks what becomes of a recording that runs into its time limit, with the device, the recorder
 * and the conversion faked and the clock moved by hand.
 */
import { expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { inPage } from '../conversation/testing/fakeDatabase'
import { MAX_RECORDING_SECONDS, useRecorder } from './useRecorder'

vi.mock('@window/kit/capture/useCaptureDevice', () => ({
  useCaptureDevice: () => ({ open() {}, release() {}, list() {}, stream: { value: {} } }),
}))
vi.mock('./voiceTake', () => {
  const sound = () => new Blob(['sound'])
  // `started` is left out here, and awaiting undefined simply goes on.
  return { startVoiceTake: () => ({ soFar: sound, finish: sound }) }
})
vi.mock('./wav', () => ({ recordingToWav: async () => new Blob(['wav']) }))

test.each([
  ['is sent', 'Listen', 1],
  ['waits while its user is writing', 'Listen to thi', 0],
])('a recording that reaches its limit %s', async (_, text, sent) => {
  vi.useFakeTimers()
  const end = vi.fn()
  const draft = reactive({ composerText: 'Listen', awaitRecording: () => ({ keep() {}, end }) })
  const sending = { sendComposedMessage: vi.fn() }
  const recorder = inPage(() => useRecorder({ draft, sending, canRecord: () => true } as never))
  await recorder.toggleVoiceRecording()
  // The warm-up of two seconds has to pass first: the text is compared with what stood there when
  // recording began, so it may change only after that.
  await vi.advanceTimersByTimeAsync(3000)
  expect(recorder.recording).toBe(true)
  draft.composerText = text
  await vi.advanceTimersByTimeAsync(MAX_RECORDING_SECONDS * 1000)
  expect(recorder.recording).toBe(false)
  // The draft gets its file in both cases, and only the sending differs.
  expect(end).toHaveBeenCalledWith(expect.objectContaining({ type: 'audio/wav' }))
  expect(sending.sendComposedMessage).toHaveBeenCalledTimes(sent)
})
