/*
 * Turns failures into texts for the user. A failed call goes through `responseOf`, which takes the
 * status and code out of an `HttpError`, and then through the table of service codes; a message
 * that failed later carries its code in `error` and has a table of its own. Codes without an entry
 * are shown only if they match `ID_PATTERN`, so free text from the service does not reach the
 * user.
 */
import { t, type MessageKey } from '@window/services/i18n'
import { HttpError } from '@window/services/remote/http'
import { fieldsOf, ID_PATTERN, matching, textOf } from '../core/checks'
import { MAX_ATTACHMENTS, type ZuzoMessage } from '../core/records'

export const TOKEN_LIMIT = 'ai_tokens_count_limit_exceeded'

const zuzoServiceErrorMessages = new Map<string, MessageKey>([
  ['sync_drive_not_found', 'zuzo.errors.syncDriveNotFound'],
  ['sync_drive_encrypted', 'zuzo.errors.syncDriveEncrypted'],
  [TOKEN_LIMIT, 'zuzo.errors.tokenLimitExceeded'],
  ['conversation_busy', 'zuzo.errors.conversationBusy'],
  ['session_resetting', 'zuzo.errors.sessionResetting'],
  ['session_expired', 'zuzo.errors.sessionExpired'],
  ['live_session_unavailable', 'zuzo.errors.liveSessionUnavailable'],
  ['invalid_image', 'zuzo.errors.invalidImage'],
  ['invalid_images', 'zuzo.errors.invalidImages'],
  ['invalid_audio', 'zuzo.errors.invalidAttachmentFile'],
  ['invalid_attachments', 'zuzo.errors.invalidImages'],
  ['attachment_too_large', 'zuzo.errors.attachmentRequestTooLarge'],
  ['auth_required', 'zuzo.errors.authRequired'],
  ['auth required', 'zuzo.errors.authRequired'],
])

/**
 * Kept apart from the service codes because the same code can need other words here: `TOKEN_LIMIT`
 * has a different text in each table.
 */
const zuzoMessageErrorMessages = new Map<string, MessageKey>([
  [TOKEN_LIMIT, 'zuzo.errors.tokenAllowanceExhausted'],
  ['worker_interrupted', 'zuzo.errors.workerInterrupted'],
  ['ai_request_failed', 'zuzo.errors.requestReplyFailed'],
  ['invalid_ai_response', 'zuzo.errors.requestReplyFailed'],
  ['attachment_transcription_failed', 'zuzo.errors.attachmentTranscriptionFailed'],
  ['attachment_processing_failed', 'zuzo.errors.attachmentProcessingFailed'],
  ['live_session_unavailable', 'zuzo.errors.liveSessionUnavailable'],
  ['session_reset', 'zuzo.errors.messageCancelled'],
])

/** What the service answered to a failed call; nothing when no answer came. */
export function responseOf(error: unknown): { status: number; code?: string } | undefined {
  // An unreachable service also gives an `HttpError`, but one without a status to tell of.
  if (!(error instanceof HttpError) || error.kind !== 'status') return undefined
  return { status: error.status, code: textOf(fieldsOf(error.body).status) }
}

export function describeServiceError(error: unknown): string {
  const response = responseOf(error)
  if (response) {
    const known = zuzoServiceErrorMessages.get(response.code ?? '')
    // The count is passed with any known code; it fills texts such as "Choose up to 5
    // attachments."
    if (known) return t(known, { count: MAX_ATTACHMENTS })
    // A 400 with the code 'constructor' reads "Request failed: constructor"; with 'visit
    // example.com' it reads "Request failed: 400".
    const status = matching(response.code, ID_PATTERN) ?? response.status
    return t('zuzo.errors.requestFailed', { status })
  }
  // The transport's own words ("Failed to fetch") would tell the user nothing, nor would the storage's.
  const isOwnText = error instanceof Error && !/^(Http|Firebase)Error$/.test(error.name)
  // An error with an empty message, or a thrown value that is no `Error`, ends in the connection
  // text too.
  return (isOwnText && error.message) || t('zuzo.errors.connectionFailed')
}

export const isTokenLimitError = (message: ZuzoMessage) => message.error === TOKEN_LIMIT

export function describeMessageError({ error }: ZuzoMessage): string {
  const known = zuzoMessageErrorMessages.get(error)
  if (known) return t(known)
  const text = t('zuzo.errors.messageIncomplete')
  return ID_PATTERN.test(error) ? `${text} (${error})` : text
}
