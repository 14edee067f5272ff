/*
 * Records speech from the microphone, hands it to the draft as a file and sends it with the
 * composer's text. A press leads from `idle` through `starting`, which includes the warm-up, to
 * `recording`, and the next one through `stopping` back to `idle`; in between, the toggle does
 * nothing. Stopping, failing and abandoning all go through `releaseMicrophone`, which also halts
 * the timers. Opening, starting and converting take time, so `attempts` tells each continuation
 * whether it has been overtaken meanwhile.
 */
import { useIntervalFn, useTimeoutFn } from '@vueuse/core'
import { useCaptureDevice } from '@window/kit/capture/useCaptureDevice'
import { t, type MessageKey } from '@window/services/i18n'
import { finishWhenLocked } from '@window/services/lock'
import { useMainStore } from '@window/services/mainStore'
import { computed, onScopeDispose, reactive, ref } from 'vue'
import type { AwaitedRecording, Draft } from '../composer/useDraft'
import { errorNotice } from '../core/notices'
import { createCounter } from '../core/scope'
import { capturedFile } from './capturedFile'
import { startVoiceTake, type VoiceTake } from './voiceTake'
import { recordingToWav } from './wav'

export const MAX_RECORDING_SECONDS = 20
/** A microphone's first moments are faint. They are recorded, and cut off afterwards. */
const WARM_UP_MS = 2000
const CLOCK_MS = 250
const KEEP_MS = 1000
const FOR_SPEECH = {
  channelCount: { ideal: 1 },
  echoCancellation: { ideal: true },
  noiseSuppression: { ideal: true },
  autoGainControl: { ideal: true },
  sampleRate: { ideal: 48_000 },
}

interface Dependencies {
  draft: Pick<Draft, 'awaitRecording' | 'composerText'>
  canRecord: () => boolean
  sending: { sendComposedMessage(text: string): Promise<void> }
}

/**
 * Without an error name, as when the recorder itself fails, the general text is chosen.
 */
function failureText(errorName: string): MessageKey {
  if (/NotFound|Overconstrained/.test(errorName)) return 'zuzo.microphoneNotFound'
  const isSystemRefusal = errorName === 'NotAllowedError' && useMainStore().platform === 'darwin'
  return isSystemRefusal ? 'permission.microphone' : 'zuzo.voiceInputUnavailable'
}

/** A voice message, from the press of the button until it is sent. */
export function useRecorder({ draft, sending, canRecord }: Dependencies) {
  const microphone = useCaptureDevice('microphone', FOR_SPEECH)
  const state = ref<'idle' | 'starting' | 'recording' | 'stopping'>('idle')
  const seconds = ref(0)
  const attempts = createCounter()
  let take: VoiceTake | undefined
  let awaited: AwaitedRecording | undefined
  // Set when the warm-up ends, so that neither the time shown nor the length kept includes it.
  let startedAt = 0
  let textAtStart = ''

  const later = { immediate: false }
  const warmUp = useTimeoutFn(beginRecording, WARM_UP_MS, later)
  const limit = useTimeoutFn(endAtLimit, MAX_RECORDING_SECONDS * 1000, later)
  const clock = useIntervalFn(showTime, CLOCK_MS, later)
  const keeper = useIntervalFn(keepSoFar, KEEP_MS, later)

  function showTime() {
    seconds.value = Math.min(MAX_RECORDING_SECONDS, (performance.now() - startedAt) / 1000)
  }

  function keepSoFar() {
    if (take) awaited?.keep(capturedFile('unfinishedRecording', take.soFar()))
  }

  // The take is finished before its device is released, and forgotten at once, so a second call
  // answers undefined instead of finishing it twice.
  function releaseMicrophone() {
    warmUp.stop()
    limit.stop()
    clock.pause()
    keeper.pause()
    const finished = take?.finish()
    take = undefined
    microphone.release()
    return finished
  }

  async function keepRecording(): Promise<boolean> {
    // Measured before anything is awaited. A later reading would be too long, and would let some
    // of the warm-up back into the file.
    const elapsedMs = performance.now() - startedAt
    // `abandon` goes back to `idle` without waiting for this method, so a new recording may
    // replace `awaited` in the meantime.
    const recordingIn = awaited
    const recording = await releaseMicrophone()
    const wav = recording && (await recordingToWav(recording, elapsedMs).catch(() => undefined))
    // A failed conversion ends the awaited recording too, with undefined in place of a file.
    await recordingIn?.end(wav && capturedFile('recording', wav))
    return !!wav
  }

  /** Nothing is sent. What has been said so far waits among the attachments. */
  function abandon() {
    // This must precede the release below. `keepRecording` runs at once as far as its first await
    // and takes the take with it; the other way round, the speech would be thrown away.
    if (state.value === 'recording') void finishWhenLocked(keepRecording())
    attempts.next()
    void releaseMicrophone()
    state.value = 'idle'
    seconds.value = 0
  }

  function fail(errorName = '') {
    abandon()
    errorNotice(t(failureText(errorName)))
  }

  async function prepareMicrophone() {
    const isCurrent = attempts.next()
    state.value = 'starting'
    await microphone.open()
    if (!isCurrent()) return
    if (!microphone.stream.value) return fail(microphone.errorName.value)
    try {
      take = startVoiceTake(microphone.stream.value)
      // The take already records during the warm-up; `beginRecording` only marks where the wanted
      // part starts.
      await take.started
      if (isCurrent()) warmUp.start()
    } catch (error) {
      if (!isCurrent()) return
      console.error('Unable to start microphone recording', error)
      fail()
    }
  }

  function beginRecording() {
    // The warm-up has passed since the press, so the condition is checked again.
    if (!canRecord()) return abandon()
    startedAt = performance.now()
    textAtStart = draft.composerText
    state.value = 'recording'
    awaited = draft.awaitRecording()
    clock.resume()
    keeper.resume()
    limit.start()
  }

  async function stopVoiceRecording() {
    const isCurrent = attempts.capture()
    // Read before the conversion, so that words typed during it do not slip into this message.
    const text = draft.composerText
    state.value = 'stopping'
    const isKept = await finishWhenLocked(keepRecording())
    if (!isCurrent()) return
    if (!isKept) return fail()
    // The state is `stopping` by now, so this resets everything without keeping the recording a
    // second time.
    abandon()
    await sending.sendComposedMessage(text)
  }

  /** Whoever has gone on to write is not done with the message, which must not leave by itself. */
  function endAtLimit() {
    if (draft.composerText === textAtStart) void stopVoiceRecording()
    else abandon()
  }

  async function toggleVoiceRecording() {
    if (state.value === 'recording') await stopVoiceRecording()
    else if (state.value === 'idle' && canRecord()) await prepareMicrophone()
  }

  void microphone.list()
  onScopeDispose(abandon)

  return reactive({
    starting: computed(() => state.value === 'starting'),
    recording: computed(() => state.value === 'recording'),
    /** The recording is being made into an attachment. */
    stopping: computed(() => state.value === 'stopping'),
    seconds,
    stream: microphone.stream,
    microphones: microphone.devices,
    chosenId: microphone.chosenId,
    listMicrophones: microphone.list,
    chooseMicrophone: (id: string) => void (microphone.chosenId.value = id),
    toggleVoiceRecording,
    abandon,
  })
}
