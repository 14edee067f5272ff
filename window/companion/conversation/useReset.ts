/*
 * Resets a conversation through the service, and reports a reply before doing the same. Both share
 * the busy flags and the dialog states, which abandon clears together. Each request captures the
 * scope first, and an answer that finds the scope changed is ignored, errors included. A report
 * runs in order: the confirmation fixes the reply, the report is sent, and the reset follows.
 */
import { t, type MessageKey } from '@window/services/i18n'
import { reactive, ref } from 'vue'
import type { CompanionEvents } from '../core/events'
import { errorNotice, successNotice } from '../core/notices'
import type { ZuzoMessage } from '../core/records'
import type { Scope } from '../core/scope'
import { describeServiceError } from './errorTexts'
import type { SentPreviews } from './sentPreviews'
import type { Conversation } from './useConversation'
import type { ZuzoLiveSession } from './useLiveSession'

interface Dependencies {
  scope: Scope
  events: CompanionEvents
  conversation: Conversation
  live: ZuzoLiveSession
  previews: SentPreviews
}

/** Resetting the conversation, and reporting a reply, which ends in a reset. */
export function useReset({ scope, events, conversation, live, previews }: Dependencies) {
  const resetting = ref(false)
  const reporting = ref(false)
  const resetDialogOpen = ref(false)
  const reportDialogOpen = ref(false)
  let replyToReport: ZuzoMessage | undefined

  /** Waits for `earlier`, and then goes to this conversation, whichever page or journal is open by then. */
  async function resetConversation(
    notice: MessageKey = 'zuzo.notices.sessionReset',
    earlier?: Promise<unknown>,
  ) {
    const { conversationId } = conversation
    if (resetting.value) return
    // With no conversation there is nothing to ask of the service; only the dialogs close.
    if (!conversationId) return abandon()
    events.emit('interrupted')
    // Advanced before it is captured, so that this step does not itself make the reset look
    // outdated.
    scope.conversation.next()
    const isCurrent = scope.capture()
    resetting.value = true
    try {
      const context = conversation.buildContext()
      await conversation.request('reset', { conversationId, context }, earlier)
      if (!isCurrent()) return
      conversation.rememberContext(context)
      previews.clearSentPreviews()
      live.forgetMessages()
      events.emit('conversationReset')
      successNotice(t(notice))
      // Awaited, so resetting stays true until the allowance has been read again.
      await conversation.usage.refreshUsage()
    } catch (error) {
      if (isCurrent()) errorNotice(describeServiceError(error))
    }
    // Reached after a failure as well, so the dialog closes either way.
    if (isCurrent()) abandon()
  }

  function openReportConfirmation() {
    if (!live.reportableReply || reporting.value) return
    // Fixed when the dialog opens: a reply that arrives meanwhile does not change what is
    // reported.
    replyToReport = live.reportableReply
    reportDialogOpen.value = true
  }

  async function reportLatestReply() {
    const { conversationId } = conversation
    if (!conversationId || !replyToReport || reporting.value) return
    const isCurrent = scope.capture()
    reporting.value = true
    try {
      const { id: messageId, text: reply } = replyToReport
      await conversation.request('report', { conversationId, messageId, reply })
    } catch (error) {
      if (!isCurrent()) return
      // Only the busy flag falls. The dialog and the chosen reply stay, so the user can try again.
      reporting.value = false
      return errorNotice(describeServiceError(error))
    }
    if (!isCurrent()) return
    // Clears the reply before the reset, so a reset that fails does not leave it ready to be
    // reported twice.
    abandon()
    successNotice(t('zuzo.notices.replyReported'))
    await resetConversation('zuzo.notices.replyReportedAndReset')
  }

  function abandon() {
    resetting.value = false
    reporting.value = false
    resetDialogOpen.value = false
    reportDialogOpen.value = false
    replyToReport = undefined
  }

  return reactive({
    resetting,
    reporting,
    resetDialogOpen,
    reportDialogOpen,
    resetConversation,
    openReportConfirmation,
    reportLatestReply,
    abandon,
  })
}

export type Reset = ReturnType<typeof useReset>
