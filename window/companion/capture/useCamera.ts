/*
 * Runs the camera behind a popup and hands a photo to the draft as a file. Each opening and
 * closing takes a new number from attempts, by which work that ends after a wait can tell whether
 * it has been overtaken. Meanwhile working keeps out a second opening or a photo.
 */
import { useCaptureDevice } from '@window/kit/capture/useCaptureDevice'
import { t } from '@window/services/i18n'
import { computed, onScopeDispose, reactive, ref } from 'vue'
import type { Draft } from '../composer/useDraft'
import type { CompanionEvents } from '../core/events'
import { errorNotice } from '../core/notices'
import { createCounter } from '../core/scope'
import { capturedFile } from './capturedFile'

/** The camera runs only while its popup is open. A photo joins the composer's attachments. */
export function useCamera(
  draft: Pick<Draft, 'addAttachments' | 'isFull'>,
  events: CompanionEvents,
) {
  const camera = useCaptureDevice('camera', { facingMode: { ideal: 'environment' } })
  const open = ref(false)
  const working = ref(false)
  const attempts = createCounter()

  function closeCamera() {
    attempts.next()
    camera.release()
    open.value = false
    working.value = false
  }

  async function openCamera(deviceId?: string) {
    if (working.value || draft.isFull) return
    const isCurrent = attempts.next()
    open.value = true
    working.value = true
    await camera.open(deviceId)
    // An opening that was overtaken must not touch working, which may belong to a later one by
    // now.
    if (!isCurrent()) return
    working.value = false
    if (!camera.stream.value) errorNotice(t('permission.camera'))
  }

  /** The next keys are meant for the words to the photo, which also comes to a page that was left. */
  async function takePhoto(grabFrame: () => Promise<Blob | null>) {
    if (working.value || !open.value) return
    // The grab starts before closeCamera releases the stream that the frame comes from.
    const taking = grabFrame()
    closeCamera()
    events.emit('photoTaken')
    // Taken after closeCamera, which would have outdated it. If the popup is opened again or the
    // page left meanwhile, a failed photo does not reopen the camera.
    const isCurrent = attempts.capture()
    const photo = await taking.catch(() => null)
    if (photo) return void (await draft.addAttachments([capturedFile('photo', photo)]))
    errorNotice(t('zuzo.errors.cameraCaptureFailed'))
    if (isCurrent()) void openCamera()
  }

  onScopeDispose(closeCamera)

  return reactive({
    open,
    working,
    stream: camera.stream,
    cameras: camera.devices,
    chosenId: camera.chosenId,
    blocked: computed(() => /NotAllowed|Security/.test(camera.errorName.value)),
    // The wrapper keeps a click event from being passed on as a device id.
    openCamera: () => openCamera(),
    chooseCamera: (id: string) => openCamera(id),
    closeCamera,
    takePhoto,
  })
}
