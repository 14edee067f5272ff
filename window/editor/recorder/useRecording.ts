import { MediaLimits } from '@shared/journal/mediaTypes'
import { useIntervalFn } from '@vueuse/core'
import { TWICE_WITHIN_MS } from '@window/kit/secondPress'
import { finishWhenLocked, locked } from '@window/services/lock'
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import {
  dropRecordedParts,
  keepPhoto,
  keepWhileRecorded,
  leaveToNextEditor,
} from '../storeRecording'

const SLICE_MS = 250
const MAX_BYTES = MediaLimits.MAX_MEDIA_FILE_SIZE_MB * 1024 * 1024

/** The computer may have slept in front of its user, who is there already. */
async function userIsBack(): Promise<void> {
  if (document.hasFocus()) return
  await new Promise((resolve) => addEventListener('focus', resolve, { once: true }))
}

/** One take at a time. A take also ends, and is kept, at the size limit or when its device goes. */
export function useRecording() {
  const recording = ref(false)
  const seconds = ref(0)
  const take = shallowRef<Blob>()
  let recorder: MediaRecorder | undefined
  let startedAt = 0
  let bytes = 0

  watch(take, (taken) => {
    if (!taken) void dropRecordedParts()
    else if (taken.type.startsWith('image/')) keepPhoto(taken)
  })

  const clock = useIntervalFn(
    () => (seconds.value = Math.floor((performance.now() - startedAt) / 1000)),
    SLICE_MS,
    { immediate: false },
  )

  function stop(): void {
    if (recorder?.state === 'recording') recorder.stop()
  }

  function start(streams: (MediaStream | undefined)[]): void {
    const tracks = streams.flatMap((each) => each?.getTracks() ?? [])
    // The devices' own tracks end with the dialog, which a lock takes away from someone who speaks.
    const stream = new MediaStream(tracks.map((track) => track.clone()))
    const kind = stream.getVideoTracks().length > 0 ? 'video' : 'audio'
    const mimeType = `${kind}/webm`
    const keep = keepWhileRecorded(kind)
    const chunks: Blob[] = []
    bytes = 0

    recorder = new MediaRecorder(stream, { mimeType })
    // It ends by itself only with its last track. Until then it would record a frozen picture, or
    // a film without sound.
    for (const track of tracks) track.addEventListener('ended', stop)
    recorder.ondataavailable = ({ data }) => {
      chunks.push(data)
      keep(data, recorder?.state === 'inactive')
      bytes += data.size
      if (bytes >= MAX_BYTES) stop()
    }
    recorder.onstop = () => {
      for (const track of stream.getTracks()) track.stop()
      clock.pause()
      recording.value = false
      if (bytes > 0) take.value = new Blob(chunks, { type: mimeType })
    }
    // The clock runs from the first data, which a busy encoder delivers late.
    recorder.onstart = () => {
      startedAt = performance.now()
      clock.resume()
    }
    recorder.start(SLICE_MS)
    seconds.value = 0
    recording.value = true
  }

  /** A press is often doubled, and would end a take that holds nothing yet. */
  function toggle(streams: (MediaStream | undefined)[]): void {
    const isDoubled = bytes === 0 || performance.now() - startedAt < TWICE_WITHIN_MS
    if (!recording.value) start(streams)
    else if (!isDoubled) stop()
  }

  function lastTake(): Promise<Blob | undefined> {
    if (recorder?.state !== 'recording') return Promise.resolve(take.value)
    return new Promise((resolve) =>
      recorder?.addEventListener('stop', () => resolve(take.value), { once: true }),
    )
  }

  onScopeDispose(() => {
    // Nobody has chosen to end it, nor to give it up: who speaks need not look at the window.
    const isCutOff = locked.value && (recording.value || take.value !== undefined)
    const ended = lastTake()
    const settled = isCutOff
      ? finishWhenLocked(leaveToNextEditor(ended))
      : ended.then(dropRecordedParts)
    settled.catch(console.error)
    if (isCutOff) void userIsBack().then(stop)
    else stop()
  })

  return { recording, seconds, take, toggle }
}
