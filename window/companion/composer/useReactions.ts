/*
 * Sends a reaction to the service and keeps the flags that the composer reads meanwhile.
 * `sendReaction` raises them before anything is awaited and leaves the call to `deliver`, which
 * opens the conversation if need be and tells the live session which answer to silence and await.
 * A watcher ends the acting once neither the call nor the live session is at work.
 */
import { t } from '@window/services/i18n'
import { reactive, ref, watch } from 'vue'
import { describeServiceError, responseOf } from '../conversation/errorTexts'
import { userMessageId } from '../conversation/messageOrder'
import type { Conversation } from '../conversation/useConversation'
import type { ZuzoLiveSession } from '../conversation/useLiveSession'
import { textOf } from '../core/checks'
import type { CompanionEvents } from '../core/events'
import { errorNotice, successNotice } from '../core/notices'
import type { ReactionKey } from '../core/records'
import type { IsCurrent, Scope } from '../core/scope'

interface Dependencies {
  scope: Scope
  events: CompanionEvents
  conversation: Conversation
  live: ZuzoLiveSession
  canReact: () => boolean
}

export function useReactions({ scope, events, conversation, live, canReact }: Dependencies) {
  const reacting = ref(false)
  /** From the press until the answer: the mascot acts the reaction out instead of thinking. */
  const playingOut = ref(false)
  const menuOpen = ref(false)

  async function deliver(reaction: ReactionKey, isCurrent: IsCurrent) {
    if (!conversation.conversationId || !live.ready) await conversation.initiate(isCurrent)
    if (!isCurrent()) return
    if (live.working) return successNotice(t('zuzo.notices.finishingPreviousMessage'))

    const clientId = crypto.randomUUID()
    // Without a session version no id can be foretold, and the one in the reply has to serve.
    const expectedId = live.sessionVersion ? userMessageId(live.sessionVersion, clientId) : ''
    // The answer can arrive before the call returns.
    live.silenceAnswerTo(expectedId)
    const reply = await conversation.request('reaction', {
      conversationId: conversation.conversationId,
      clientId,
      reaction,
      respond: true,
      voice: false,
    })
    if (!isCurrent()) return
    const messageId = textOf(reply.messageId) || expectedId
    // The service may name another id than the expected one, so the silencing is repeated before
    // the wait begins.
    live.silenceAnswerTo(messageId)
    live.awaitAnswerTo(messageId)
    void conversation.usage.refreshUsage()
    events.emit('scrollToEnd')
  }

  async function sendReaction(reaction: ReactionKey) {
    if (!canReact()) return
    // Captured before the first await: if the scope moves on meanwhile, a late error shows no
    // notice and `reacting` is left to `abandon`.
    const isCurrent = scope.capture()
    playingOut.value = true
    reacting.value = true
    menuOpen.value = false
    events.emit('reactionPressed', reaction)
    await deliver(reaction, isCurrent).catch((error: unknown) => {
      const isSilent = responseOf(error)?.code === 'live_session_unavailable'
      if (isCurrent() && !isSilent) errorNotice(describeServiceError(error))
    })
    if (isCurrent()) reacting.value = false
  }

  // `&&=` can lower the flag but not raise it, so work on an ordinary message starts no acting.
  watch(
    () => reacting.value || live.working,
    (active) => (playingOut.value &&= active),
  )

  return reactive({
    reacting,
    playingOut,
    menuOpen,
    sendReaction,
    closeMenu: () => void (menuOpen.value = false),
    abandon: () => void (reacting.value = false),
  })
}
