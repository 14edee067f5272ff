/*
 * Judges whether an image may become the profile photo, and uploads one, polling the account until
 * its photo address changes. The two are separate: `replaceAvatar` does not call the check.
 */
import { t } from '@window/services/i18n'
import { useMainStore } from '@window/services/mainStore'
import { accountService } from '../../accountService'
import { sleep } from '../../clients/requests'
import { shownPhoto } from '../../user/shownProfile'

export const AVATAR_TYPES = ['image/jpeg', 'image/png']
export const AVATAR_PIXELS = 512

const SIZE_LIMIT = 10 * 1024 * 1024
const ATTEMPTS = 20
const ATTEMPT_INTERVAL_MS = 1500

/** Why the image cannot be a profile photo; empty when it can. */
export function avatarProblem(image: Pick<Blob, 'type' | 'size'> | null): string {
  if (!image || !AVATAR_TYPES.includes(image.type)) {
    return t('import.fileTypesWarning', { types: 'JPG, PNG' })
  }
  // Both bounds are exclusive, so an empty file and one of exactly 10,485,760 bytes get the same
  // message.
  return image.size > 0 && image.size < SIZE_LIMIT ? '' : t('validation.individualUploadSizeLimit')
}

/** Ends when the services have given the account the new photo's address. */
export async function replaceAvatar(image: Blob): Promise<void> {
  const store = useMainStore()
  // Read before the upload, because the loop knows the new photo only by its different address.
  const previous = shownPhoto(store.user)
  if (!(await accountService.uploadAvatar(image))) {
    throw new Error('No authenticated user available to upload the avatar')
  }
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    await sleep(ATTEMPT_INTERVAL_MS)
    await accountService.reloadCurrentUser()
    const current = store.user?.photoURL
    if (current && current !== previous) return
  }
  // The upload itself has succeeded by now; only the new address has not appeared.
  throw new Error('Avatar processing timed out')
}
