/*
 * Stores attachments under a path built from user, drive and conversation, each with a fresh id.
 * Files go up one after another, and a failure deletes those already stored before the error is
 * passed on.
 */
import { userUploadStorage } from '@window/accounts/identity/cloudStorage'
import type { AttachmentUpload } from '../conversation/requests'
import type { ComposerAttachment } from './attachments'

export interface UploadPlace {
  uid: string
  driveId: string
  conversationId: string
}

function attachmentUploadPath({ uid, driveId, conversationId }: UploadPlace, id: string): string {
  const folder = `zedazevV3AttachmentUploads/${uid}/syncDrives/${driveId}`
  return `${folder}/conversations/${conversationId}/${id}/original`
}

/** Never rejects: this tidies up after a failure, which is the one to be reported. */
export async function deleteAttachmentUploads(place: UploadPlace, uploads: AttachmentUpload[]) {
  // `allSettled` lets the remaining deletions run when one fails.
  await Promise.allSettled(
    uploads.map(({ id }) => userUploadStorage.delete(attachmentUploadPath(place, id))),
  )
}

/** Uploads all of them or none. */
export async function uploadAttachments(attachments: ComposerAttachment[], place: UploadPlace) {
  const uploads: AttachmentUpload[] = []
  try {
    for (const { file, name, kind, contentType } of attachments) {
      const id = crypto.randomUUID()
      await userUploadStorage.upload(attachmentUploadPath(place, id), file, {
        contentType,
        customMetadata: { originalName: name.slice(0, 200), kind },
      })
      // Noted only after its upload has succeeded, so the list holds just what a later failure has
      // to delete.
      uploads.push({ id, name, kind })
    }
    return uploads
  } catch (error) {
    // Awaited before the rethrow, so the caller hears of the failure once the deletions have been
    // tried.
    await deleteAttachmentUploads(place, uploads)
    throw error
  }
}
