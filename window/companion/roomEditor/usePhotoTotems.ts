/*
 * Carries a picked photo through the service: it is announced, uploaded, polled until ready and
 * handed to the caller's placing callback, and it is cancelled if it has an id but finds no place.
 * One pick runs at a time, guarded by the same ref that holds the preview. Separately, photos that
 * the room's instances name but the room does not hold are read in one batch when that list or the
 * loading flag changes. Both paths check that their scope is still current before they write to
 * the room.
 */
import { accountService } from '@window/accounts/accountService'
import { t } from '@window/services/i18n'
import { onScopeDispose, reactive, shallowRef, watch } from 'vue'
import { anyRecord } from '@window/services/remote/replySchemas'
import { fieldsOf, textOf } from '../core/checks'
import { callAsUser } from '../core/functionsClient'
import { errorNotice } from '../core/notices'
import type { IsCurrent, Scope } from '../core/scope'
import { usePause } from '../core/usePause'
import type { Preferences } from '../preferences/usePreferences'
import { photoSchema, type TotemInstance } from '../room/roomRecords'
import type { Room } from '../room/useRoom'
import type { Totem } from '../totems/totem'

export const PHOTO_TYPES = ['image/jpeg', 'image/png']
const MAX_PHOTO_BYTES = 10 * 1024 * 1024
/**
 * With a second between reads, this bounds the wait to about a minute plus the time the replies
 * take.
 */
const STATUS_READS = 60
const STATUS_INTERVAL_MS = 1000

const call = (name: 'initiate' | 'status' | 'cancel', body: object) =>
  callAsUser(`/user/preferences/zuzo/photo-totem/${name}`, anyRecord, { body })

/**
 * Cancelling is best effort: a failure is swallowed, so callers need neither await nor catch it.
 */
const cancelPhotoTotem = (photoId: string) => call('cancel', { photoId }).catch(() => {})

/**
 * A record that is not ready, or is ready but malformed, gives undefined instead of throwing, so
 * it does not hold up the others in a batch.
 */
const readyPhotoOf = (record: unknown) =>
  fieldsOf(record).status === 'ready' ? photoSchema.safeParse(record).data : undefined

interface PhotoRequest {
  file: File
  totem: Totem
  instance: TotemInstance
  /** Aborted when the editor closes, which gives up the photo. */
  signal: AbortSignal
  /** Answers whether the finished totem found a place; its photo is cancelled if not. */
  place: (instance: TotemInstance) => boolean
}

/** The user's own photos in frames: the service makes each framed picture from an upload. */
export function usePhotoTotems(scope: Scope, room: Room, preferences: Preferences) {
  const processing = shallowRef<{ previewUrl: string; totem: Totem }>()
  const beingRead = new Set<string>()
  const pause = usePause()
  // Leaving the page cuts a pause short, so the loop checks at once whether the photo is still
  // wanted. Closing the editor does not; its abort is noticed when the pause is over.
  const pageLeft = new Promise<void>((resolve) => onScopeDispose(resolve))

  async function waitForPhoto(photoId: string, isWanted: IsCurrent) {
    // Running out of reads and no longer being wanted both end in the throw below. The caller
    // tells them apart by asking `isWanted` again before it shows a notice.
    for (let read = 0; read < STATUS_READS && isWanted(); read++) {
      const reply = await call('status', { photoId })
      if (reply.status === 'ready') return photoSchema.parse(reply)
      if (reply.status === 'failed') throw new Error(textOf(reply.failure))
      await Promise.race([pause(STATUS_INTERVAL_MS), pageLeft])
    }
    throw new Error('The photo was not ready in time')
  }

  function endProcessing() {
    // An object URL keeps the file alive until it is revoked, so this comes before the reference
    // to it is dropped.
    if (processing.value) URL.revokeObjectURL(processing.value.previewUrl)
    processing.value = undefined
  }

  async function pickPhotoForTotem(request: PhotoRequest): Promise<void> {
    const { file, totem, instance, signal, place } = request
    const { type: contentType, size } = file
    // A pick made while another is under way is ignored without a notice.
    if (processing.value) return
    if (!PHOTO_TYPES.includes(contentType) || size === 0 || size > MAX_PHOTO_BYTES) {
      return errorNotice(t('zuzo.errors.invalidPhotoTotemImage'))
    }
    const isCurrent = scope.drive.capture()
    const isWanted = () => isCurrent() && !signal.aborted
    processing.value = { previewUrl: URL.createObjectURL(file), totem }
    // Declared outside the try so that the catch knows whether there is anything to cancel; a
    // failed announcement leaves it undefined.
    let photoId: string | undefined
    try {
      const body = { instanceId: instance.id, totemId: totem.id, contentType, size }
      const reply = await call('initiate', body)
      const sourcePath = textOf(reply.sourcePath)
      photoId = textOf(reply.photoId)
      if (!photoId || !sourcePath) throw new Error('The service named no place for the photo')
      await accountService.uploadMediaStorageBytes2(sourcePath, file, { contentType })
      const photo = await waitForPhoto(photoId, isWanted)
      // The order of the operands matters: an unwanted photo must not be placed, and one without a
      // place must not be stored. Placing and storing happen in one synchronous step, so the
      // watcher below does not take the new id for a missing photo.
      if (isWanted() && place({ ...instance, photoId })) room.photos.set(photoId, photo)
      else void cancelPhotoTotem(photoId)
    } catch {
      if (photoId) void cancelPhotoTotem(photoId)
      // A photo given up because the page or editor was left also arrives here, and ends in
      // silence.
      if (isWanted()) errorNotice(t('zuzo.errors.photoTotemUploadFailed'))
    } finally {
      endProcessing()
    }
  }

  const missingPhotoIds = () =>
    room.instances.flatMap(({ photoId }) => (photoId && !room.photos.has(photoId) ? photoId : []))

  async function fetchPhotoTotemPhotos() {
    // Ids already on their way are left out: with a and b missing and a being read, only b is
    // asked for.
    const photoIds = missingPhotoIds().filter((id) => !beingRead.has(id))
    if (preferences.loading || photoIds.length === 0) return
    const isCurrent = scope.drive.capture()
    photoIds.forEach((id) => beingRead.add(id))
    const reply = await call('status', { photoIds }).catch(() => undefined)
    photoIds.forEach((id) => beingRead.delete(id))
    if (!isCurrent()) return
    // The list is worked out anew because the room may have changed during the read; a photo whose
    // instance has gone is not stored.
    for (const id of missingPhotoIds()) {
      const photo = readyPhotoOf(fieldsOf(reply?.photos)[id])
      if (photo) room.photos.set(id, photo)
    }
  }

  // The loading flag is watched as well, since a read declined while preferences load has to be
  // tried again afterwards.
  watch([missingPhotoIds, () => preferences.loading], fetchPhotoTotemPhotos)
  onScopeDispose(endProcessing)

  return reactive({ processing, pickPhotoForTotem })
}

export type PhotoTotems = ReturnType<typeof usePhotoTotems>
