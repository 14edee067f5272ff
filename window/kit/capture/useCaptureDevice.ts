import { useEventListener } from '@vueuse/core'
import { bridge } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import { onScopeDispose, ref, shallowRef } from 'vue'

export type DeviceKind = 'camera' | 'microphone'
export type CaptureDevice = ReturnType<typeof useCaptureDevice>

const INPUT_KINDS = { camera: 'videoinput', microphone: 'audioinput' } as const

/** On macOS the system must be asked before the web view may open a device. */
async function ensureMediaAccess(mediaType: DeviceKind): Promise<void> {
  const ask = (key: 'getMediaAccessStatus' | 'askForMediaAccess') =>
    bridge.invoke('renderer->main:handle', { key, mediaType })
  if ((await ask('getMediaAccessStatus')) === 'not-determined') await ask('askForMediaAccess')
  const status = await ask('getMediaAccessStatus')
  // The web view would open it all the same, and hear silence.
  if (status === 'denied' || status === 'restricted')
    throw new DOMException(status, 'NotAllowedError')
}

const nameOf = (error: unknown) => (error instanceof Error ? error.name : '')

function stopTracks(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

/** A camera or a microphone: the devices, the chosen one and its stream, which ends with the scope. */
export function useCaptureDevice(kind: DeviceKind, constraints: MediaTrackConstraints = {}) {
  const devices = shallowRef<{ id: string; label: string }[]>([])
  const chosenId = ref('')
  const stream = shallowRef<MediaStream>()
  /** Why there is no stream, translated. */
  const failure = ref('')
  /** The same, as the web view names it. */
  const errorName = ref('')
  let attempt = 0

  async function list(): Promise<void> {
    const all = await navigator.mediaDevices.enumerateDevices().catch(() => [])
    devices.value = all
      .filter((device) => device.kind === INPUT_KINDS[kind])
      .map(({ deviceId, label }, index) => ({
        id: deviceId,
        label: label || `${t(`recorder.${kind}`)} ${index + 1}`,
      }))
    if (devices.value.some(({ id }) => id === chosenId.value)) return
    chosenId.value = devices.value[0]?.id ?? ''
  }

  /** A device that has been unplugged gives way to the default one. */
  async function request(deviceId: string): Promise<MediaStream> {
    const wanted = { ...constraints, ...(deviceId && { deviceId: { exact: deviceId } }) }
    try {
      return await navigator.mediaDevices.getUserMedia({
        [kind === 'camera' ? 'video' : 'audio']: wanted,
      })
    } catch (error) {
      if (!deviceId || !/NotFound|Overconstrained|TypeError/.test(nameOf(error))) throw error
      return request('')
    }
  }

  function release(): void {
    attempt++
    stopTracks(stream.value)
    stream.value = undefined
  }

  /** Never rejects: a failure leaves its text in `failure`. */
  async function open(deviceId = chosenId.value): Promise<void> {
    release()
    const own = attempt
    failure.value = ''
    errorName.value = ''
    try {
      await ensureMediaAccess(kind)
      const opened = await request(deviceId)
      if (own !== attempt) return stopTracks(opened)
      stream.value = opened
      // Only a device that is unplugged or withdrawn ends its track; `release` does not.
      for (const track of opened.getTracks()) track.onended = () => void open()
      chosenId.value = opened.getTracks()[0]?.getSettings().deviceId ?? deviceId
    } catch (error) {
      if (own !== attempt) return
      errorName.value = nameOf(error)
      const denied = /NotAllowed|Security/.test(errorName.value)
      failure.value = t(denied ? `permission.${kind}` : 'recorder.noInputDevices')
    }
    // Devices have names only once one has been allowed.
    await list()
  }

  useEventListener(navigator.mediaDevices, 'devicechange', list)
  onScopeDispose(release)

  return { kind, devices, chosenId, stream, failure, errorName, list, open, release }
}
