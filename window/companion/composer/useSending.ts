import { t } from '@window/services/i18n'
import { computed, onScopeDispose, reactive, shallowRef, watch } from 'vue'
import type { ZuzoReplyRequest } from '../conversation/requests'
import { describeServiceError, responseOf, TOKEN_LIMIT } from '../conversation/errorTexts'
import { timeOf, userMessageId } from '../conversation/messageOrder'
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

/** A message as it was sent, with all that it takes to send it again or to put it back. */
interface Outgoing {
  payload: ZuzoReplyRequest
  messageId: string
  sessionVersion: SessionVersion | undefined
  content: DraftContent
  place: UploadPlace
}

/**
 * Where the latest send stands. `setAside` tells that the composer is free for the next message; if
 * this one turns out not to have arrived, it comes back before what was typed since.
 */
type Phase =
  | { name: 'idle' }
  | { name: 'preparing'; before: Phase; content: DraftContent }
  | { name: 'calling' | 'uncertain'; send: Outgoing; setAside: boolean }

const IDLE: Phase = { name: 'idle' }

export function useSending(dependencies: Dependencies) {
  const { scope, events, drive, conversation, live, draft, previews, sendSound } = dependencies
  const phase = shallowRef<Phase>(IDLE)
  const accepted = shallowRef<ZuzoMessage>()
  /** The composer's text outlasts the page, and would hold a message that has been delivered. */
  let hasLeft = false
  const sending = computed(() => ['preparing', 'calling'].includes(phase.value.name))

  /** The message that is being sent. Until it has been taken, the draft keeps it. */
  const held = computed(() => {
    const { value } = phase
    if (value.name === 'preparing') return value.content
    return value.name === 'calling' && !value.setAside ? value.send.content : undefined
  })

  /** What is typed after pressing Enter is the next message. */
  const nextText = computed({
    get: () => draft.textAfter(held.value),
    set: (text) => draft.writeAfter(held.value, text),
  })

  /**
   * The service may yet take it, and only sending it again as it was cannot make a duplicate. What was
   * typed after it is the next message. Which session there is shows once the conversation is open.
   */
  function repeatable(of: Phase): Outgoing | undefined {
    if (of.name !== 'uncertain' || of.setAside) return undefined
    const { payload, sessionVersion, content } = of.send
    const isOtherSession =
      conversation.conversationId &&
      (payload.conversationId !== conversation.conversationId ||
        sessionVersion !== live.sessionVersion)
    return !isOtherSession && draft.holds(content) ? of.send : undefined
  }

  const pendingUserMessage = computed(() => {
    const hasArrived = 'send' in phase.value && live.hasMessage(phase.value.send.messageId)
    if (held.value?.text && !hasArrived) {
      return normalizeZuzoMessage('held', { role: 'user', text: held.value.text })
    }
    const id = live.pendingReplyId
    return accepted.value?.id === id && !live.hasMessage(id) ? accepted.value : undefined
  })

  /** The message as the service will write it, to be shown before it has. The clocks may differ. */
  function messageOf(id: string, { payload, sessionVersion }: Outgoing, fields?: object) {
    const { message: text, attachmentCount, attachmentMetadata } = payload
    const latest = live.visibleMessages.at(-1)
    const createdAt = Math.max(Date.now(), latest ? timeOf(latest) + 1 : 0)
    const record = { role: 'user', text, attachmentCount, attachmentMetadata, sessionVersion }
    return normalizeZuzoMessage(id, { ...record, createdAt, ...fields })
  }

  /** A connection can die in silence. The words are then neither in the composer nor in the list. */
  function keepInSight(id: string) {
    if (accepted.value?.id === id && !live.hasMessage(id)) live.addLocalMessage(accepted.value)
  }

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

  function takeAsDelivered(send: Outgoing, messageId: string) {
    phase.value = IDLE
    draft.forgetUnanswered(send.payload)
    conversation.mergeContext(send.payload.context)
    rememberAttachments(messageId, send.content)
    accepted.value = messageOf(messageId, send)
    void conversation.usage.refreshUsage()
    live.awaitAnswerTo(messageId)
  }

  /** The list forgets it with the page, so the composer keeps it for tomorrow. */
  function showOverLimit(send: Outgoing) {
    live.refusedMessage = messageOf('refused', send, { status: 'error', error: TOKEN_LIMIT })
    events.emit('scrollToEnd')
  }

  const setAside = computed(() => {
    const { value } = phase
    return 'send' in value && value.setAside ? value.send.content : undefined
  })
  const isSetAside = () => !!setAside.value
  watch(setAside, draft.keepAside, { flush: 'sync' })
  onScopeDispose(() => {
    hasLeft = true
    if (!isSetAside()) return
    // The next visit looks for it in the composer.
    abandon()
    draft.keepAside(undefined)
  })

  /** What was typed since it was set aside is the next message, and stays. */
  function leaveComposer(send: Outgoing) {
    if (!isSetAside()) draft.withdraw(send.content)
  }

  function returnToComposer(send: Outgoing) {
    if (isSetAside()) draft.restore(send.content)
  }

  /** No answer came. While the companion is busy, that may well be with this message. */
  function hold(send: Outgoing) {
    const staysAside = isSetAside() && live.companionBusy
    if (!staysAside) {
      returnToComposer(send)
      draft.beginNextLine(send.content)
    }
    phase.value = { name: 'uncertain', send, setAside: staysAside }
  }

  async function handleFailure(send: Outgoing, isRepeated: boolean, error: unknown) {
    const response = responseOf(error)
    // Only the answer was lost.
    if (live.hasMessage(send.messageId)) {
      leaveComposer(send)
      return takeAsDelivered(send, send.messageId)
    }
    if (response?.code === TOKEN_LIMIT) showOverLimit(send)
    else errorNotice(describeServiceError(error))
    // It may be busy with this very message.
    const staysUncertain = isRepeated && response?.code === 'conversation_busy'
    if (!response || response.status >= 500 || staysUncertain) return hold(send)
    returnToComposer(send)
    draft.forgetUnanswered(send.payload)
    phase.value = IDLE
    if (response.status === 429) void conversation.usage.refreshUsage()
    await deleteAttachmentUploads(send.place, send.payload.attachmentUploads)
  }

  async function deliver(
    content: DraftContent,
    repeated: Outgoing | undefined,
    isCurrent: IsCurrent,
  ) {
    const version = live.sessionVersion
    const isValid = () => isCurrent() && (!version || live.sessionVersion === version)
    const send = repeated ?? (await prepare(content))
    if (!isValid()) {
      if (!repeated) await deleteAttachmentUploads(send.place, send.payload.attachmentUploads)
      return
    }
    rememberAttachments(send.messageId, send.content)
    // Before the call, so that a reload in its midst leaves a send that can be repeated.
    phase.value = { name: 'calling', send, setAside: false }
    const { payload, sessionVersion } = send
    await draft.noteUnanswered({ payload, sessionVersion, text: content.text })
    if (!isValid() && !hasLeft) return
    try {
      const messageId = textOf((await conversation.request('reply', payload)).messageId)
      if (hasLeft && draft.withdraw(content)) draft.forgetUnanswered(payload)
      // Its journal, shown again, finds it among the messages. A reset took it along, unless it came later.
      const isThere =
        isValid() || messageId === userMessageId(live.sessionVersion, payload.clientId)
      if (!isCurrent() || !isThere) return
      sendSound.play()
      leaveComposer(send)
      takeAsDelivered(send, messageId ?? send.messageId)
    } catch (error) {
      if (isValid()) await handleFailure(send, !!repeated, error)
    }
  }

  async function sendComposedMessage(text = draft.composerText) {
    if (!dependencies.canSend()) return
    recallEarlierMessage()
    const isCurrent = scope.capture()
    const before = phase.value
    const repeated = repeatable(before)
    const content = repeated?.content ?? draft.finishedWith(text)
    if (repeated && draft.withdraw(content)) draft.restore(content)
    sendSound.prime()
    phase.value = { name: 'preparing', before, content }
    live.refusedMessage = undefined
    events.emit('scrollToEnd')
    try {
      if (!conversation.conversationId) await conversation.initiate(isCurrent)
      if (!isCurrent()) return
      if (live.companionBusy) successNotice(t('zuzo.notices.finishingPreviousMessage'))
      else await deliver(content, repeatable(before), isCurrent)
    } catch (error) {
      if (isCurrent()) errorNotice(describeServiceError(error))
    }
    if (isCurrent()) endRun()
  }

  /** For a send that got no further than its preparation, or whose session was replaced. */
  function endRun() {
    if (phase.value.name === 'preparing') phase.value = phase.value.before
    if (phase.value.name === 'calling') phase.value = IDLE
    adoptDeliveredMessage()
  }

  /** For a message that an earlier window, or an earlier visit, was sending when it ended. */
  function recallEarlierMessage() {
    const { unanswered } = draft
    if (phase.value.name !== 'idle' || !unanswered) return
    const { payload, sessionVersion, text } = unanswered
    const { conversationId, clientId, attachmentMetadata } = payload
    const names = attachmentMetadata.map(({ name }) => name)
    const attachments = draft.composerAttachments.filter(({ name }) => names.includes(name))
    const content = { text, attachments }
    const messageId = userMessageId(sessionVersion, clientId)
    // Without one of its files it is another message, unless it has arrived.
    const isWhole = attachments.length >= attachmentMetadata.length || live.hasMessage(messageId)
    if (!isWhole || !draft.holds(content)) return
    const place = { uid: drive.uid, driveId: conversation.selectedDriveId, conversationId }
    const send = { payload, messageId, sessionVersion, content, place }
    phase.value = { name: 'uncertain', send, setAside: false }
  }

  function adoptDeliveredMessage() {
    recallEarlierMessage()
    if (phase.value.name !== 'uncertain' || !live.hasMessage(phase.value.send.messageId)) return
    const { send, setAside } = phase.value
    if (setAside || draft.withdraw(send.content)) return takeAsDelivered(send, send.messageId)
    // The same words, typed once more, must count as a new message.
    draft.forgetUnanswered(send.payload)
    phase.value = IDLE
  }

  /** For a send whose drive or session is going: its own flow will not touch the page again. */
  function abandon() {
    if (phase.value.name === 'preparing') phase.value = phase.value.before
    if (!('send' in phase.value)) return
    const { send } = phase.value
    if (live.hasMessage(send.messageId)) {
      leaveComposer(send)
      draft.forgetUnanswered(send.payload)
      phase.value = IDLE
    } else {
      returnToComposer(send)
      phase.value = { name: 'uncertain', send, setAside: false }
    }
  }

  /** With its session, a message that was put aside is gone. */
  function forget() {
    if (phase.value.name !== 'uncertain') return
    draft.forgetUnanswered(phase.value.send.payload)
    phase.value = IDLE
  }

  watch(
    () => draft.unanswered,
    () => {
      // Each journal has its own.
      const { value } = phase
      if (value.name === 'uncertain' && value.send.payload !== draft.unanswered?.payload) {
        phase.value = IDLE
      }
      adoptDeliveredMessage()
    },
  )

  watch(
    () => live.companionBusy,
    (busy) => {
      const { value } = phase
      if (!('send' in value)) return
      if (busy && value.name === 'calling' && !value.setAside) {
        // The service has taken the message: the composer is free for the next one.
        phase.value = { ...value, setAside: true }
        draft.withdraw(value.send.content)
      } else if (!busy && value.name === 'uncertain') {
        // The companion has finished without our message, so it was busy with another device's.
        hold(value.send)
      }
    },
  )

  return reactive({
    sending,
    nextText,
    holdsAttachments: computed(() => !!held.value),
    deliveryUncertain: computed(() => !!repeatable(phase.value)),
    pendingUserMessage,
    sendComposedMessage,
    adoptDeliveredMessage,
    keepInSight,
    abandon,
    forget,
  })
}
