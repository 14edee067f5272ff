import { t } from '@window/services/i18n'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { ZuzoReplyRequest } from '../conversation/requests'
import { describeServiceError, responseOf, TOKEN_LIMIT } from '../conversation/errorTexts'
import { userMessageId } from '../conversation/messageOrder'
import type { SentPreviews } from '../conversation/sentPreviews'
import type { Conversation } from '../conversation/useConversation'
import type { ZuzoLiveSession } from '../conversation/useLiveSession'
import { textOf } from '../core/checks'
import type { CompanionEvents } from '../core/events'
import { errorNotice, successNotice } from '../core/notices'
import { normalizeZuzoMessage, type SessionVersion, type ZuzoMessage } from '../core/records'
import type { IsCurrent, Scope } from '../core/scope'
import type { Drive } from '../core/useDrive'
import { composeMessage } from './messageFormat'
import { deleteAttachmentUploads, uploadAttachments, type UploadPlace } from './uploads'
import type { Draft, DraftContent } from './useDraft'

interface Dependencies {
  scope: Scope
  events: CompanionEvents
  drive: Drive
  conversation: Conversation
  live: ZuzoLiveSession
  draft: Draft
  previews: SentPreviews
  sendSound: { prime(): unknown; play(): unknown }
  canSend: () => boolean
  wantsVoice: () => boolean
}

/** A message that has left the page, and of which it is not yet known whether it arrived. */
interface Outgoing {
  payload: ZuzoReplyRequest
  messageId: string
  sessionVersion: SessionVersion | undefined
  content: DraftContent
  place: UploadPlace
}

/** The message as the service will write it, to be shown before it has. */
function messageOf(id: string, { payload, sessionVersion }: Outgoing, fields?: object) {
  const { message: text, attachmentCount, attachmentMetadata } = payload
  const record = { role: 'user', text, attachmentCount, attachmentMetadata, sessionVersion }
  return normalizeZuzoMessage(id, { ...record, createdAt: Date.now(), ...fields })
}

export function useSending(dependencies: Dependencies) {
  const { scope, events, drive, conversation, live, draft, previews, sendSound } = dependencies
  const sending = ref(false)
  const clearedEarly = ref(false)
  // Set before the call is made, so that a reload in mid-call leaves a send that can be repeated.
  const outgoing = shallowRef<Outgoing>()
  const accepted = shallowRef<ZuzoMessage>()
  let calling = false

  /** Sending it again cannot make a duplicate. It counts only for an unchanged composer. */
  const deliveryUncertainSend = computed(() => {
    const held = outgoing.value
    const isSameSession =
      held?.payload.conversationId === conversation.conversationId &&
      held.sessionVersion === live.sessionVersion
    return isSameSession && draft.holds(held.content) ? held : undefined
  })

  const pendingUserMessage = computed(() => {
    const id = live.pendingReplyId
    return accepted.value?.id === id && !live.hasMessage(id) ? accepted.value : undefined
  })

  function rememberAttachments(messageId: string, { attachments }: DraftContent) {
    const images = attachments.filter((attachment) => attachment.kind === 'image')
    const thumbnails = images.map(({ name, thumbnail }) => ({ name, src: thumbnail }))
    const audioNames = attachments.filter(({ kind }) => kind === 'audio').map(({ name }) => name)
    previews.add(messageId, thumbnails, audioNames)
  }

  async function prepare(content: DraftContent): Promise<Outgoing> {
    const { conversationId, selectedDriveId } = conversation
    const { sessionVersion } = live
    const { text, attachments } = content
    const place = { uid: drive.uid, driveId: selectedDriveId, conversationId }
    const pdfs = attachments.filter((attachment) => attachment.kind === 'pdf')
    const payload = {
      conversationId,
      clientId: crypto.randomUUID(),
      message: composeMessage(text, pdfs),
      context: conversation.contextChanges(),
      attachmentCount: attachments.length,
      attachmentMetadata: attachments.map(({ kind, name }) => ({ kind, name })),
      attachmentUploads: await uploadAttachments(attachments, place),
      voice: dependencies.wantsVoice(),
    }
    const messageId = userMessageId(sessionVersion, payload.clientId)
    return { payload, messageId, sessionVersion, content, place }
  }

  /** What was typed after the early clear is the next message, and stays. */
  function letGo() {
    if (!clearedEarly.value) draft.clearComposer()
    outgoing.value = undefined
    void conversation.usage.refreshUsage()
  }

  function takeAsDelivered(send: Outgoing, messageId: string) {
    conversation.mergeContext(send.payload.context)
    rememberAttachments(messageId, send.content)
    accepted.value = messageOf(messageId, send)
    letGo()
    live.awaitAnswerTo(messageId)
  }

  function takeAsOverLimit(send: Outgoing) {
    const id = `local_${send.sessionVersion ?? 'session'}_${send.payload.clientId}`
    const message = messageOf(id, send, { status: 'error', error: TOKEN_LIMIT })
    if (message) live.addLocalMessage(message)
    sendSound.play()
    letGo()
    events.emit('scrollToEnd')
  }

  async function handleFailure(send: Outgoing, error: unknown) {
    // Only the answer was lost.
    if (live.hasMessage(send.messageId)) return takeAsDelivered(send, send.messageId)
    const response = responseOf(error)
    if (response?.code === TOKEN_LIMIT) {
      takeAsOverLimit(send)
    } else {
      undoEarlyClear()
      errorNotice(describeServiceError(error))
      if (response?.status === 429) void conversation.usage.refreshUsage()
    }
    if (!response || response.status >= 500) return
    outgoing.value = undefined
    await deleteAttachmentUploads(send.place, send.payload.attachmentUploads)
  }

  async function deliver(isCurrent: IsCurrent) {
    const version = live.sessionVersion
    const isValid = () => isCurrent() && (!version || live.sessionVersion === version)
    const held = deliveryUncertainSend.value
    const send = held ?? (await prepare(draft.content))
    if (!isValid()) {
      if (!held) await deleteAttachmentUploads(send.place, send.payload.attachmentUploads)
      return
    }
    outgoing.value = send
    rememberAttachments(send.messageId, send.content)
    calling = true
    try {
      const messageId = textOf((await conversation.request('reply', send.payload)).messageId)
      if (!isValid()) return
      if (!messageId) throw new Error(t('zuzo.errors.connectionFailed'))
      sendSound.play()
      takeAsDelivered(send, messageId)
    } catch (error) {
      if (isValid()) await handleFailure(send, error)
    }
  }

  async function sendComposedMessage() {
    if (!dependencies.canSend()) return
    const isCurrent = scope.capture()
    sendSound.prime()
    sending.value = true
    try {
      if (!conversation.conversationId) await conversation.initiate(isCurrent)
      if (!isCurrent()) return
      if (live.companionBusy) successNotice(t('zuzo.notices.finishingPreviousMessage'))
      else await deliver(isCurrent)
    } catch (error) {
      if (isCurrent()) errorNotice(describeServiceError(error))
    }
    if (isCurrent()) finish()
  }

  function adoptDeliveredMessage() {
    const held = outgoing.value
    if (sending.value || !held || !live.hasMessage(held.messageId)) return
    if (draft.holds(held.content)) takeAsDelivered(held, held.messageId)
    // The same words, typed once more, must count as a new message.
    outgoing.value = undefined
  }

  /** The companion may have been busy with another device's message, and not with this one. */
  function undoEarlyClear() {
    if (clearedEarly.value && outgoing.value) draft.restore(outgoing.value.content)
    clearedEarly.value = false
  }

  function finish() {
    calling = false
    sending.value = false
    clearedEarly.value = false
  }

  /** For a send whose drive or session is going: its own flow will not touch the page again. */
  function abandon() {
    if (outgoing.value && !live.hasMessage(outgoing.value.messageId)) undoEarlyClear()
    finish()
  }

  // The service has taken the message: the composer is free for the next one.
  watch(
    () => live.companionBusy,
    (busy) => {
      if (!busy || !calling || !outgoing.value || clearedEarly.value) return
      draft.clearComposer()
      clearedEarly.value = true
    },
  )

  return reactive({
    sending,
    /** The composer still shows the message that is being sent. */
    holdsComposer: computed(() => sending.value && !clearedEarly.value),
    deliveryUncertain: computed(() => !sending.value && !!deliveryUncertainSend.value),
    pendingUserMessage,
    sendComposedMessage,
    adoptDeliveredMessage,
    abandon,
  })
}
