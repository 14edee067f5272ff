/*
 * Follows one conversation through three realtime listeners, for its messages, reactions and
 * metadata, and keeps track of the answer that is awaited. Each snapshot is normalized and
 * replaces a shallow ref, from which readiness, busyness and the visible list are computed, while
 * other modules hear of changes through events. Two watchers feed a silence timer, which renews
 * the connection after 30 seconds without a sign of life and stops the waiting after 60. Opening a
 * session first closes the former one. The last sign of life and the abandoned state live at
 * module level, so they are shared by all uses.
 */
import { t, type MessageKey } from '@window/services/i18n'
import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import type { CompanionEvents } from '../core/events'
import { errorNotice, successNotice } from '../core/notices'
import {
  normalizeZuzoMetadata,
  type ZuzoConversationMetadata,
  type ZuzoMessage,
  type ZuzoReaction,
} from '../core/records'
import { createArrivals } from './arrivals'
import { isTokenLimitError } from './errorTexts'
import { listenToLiveValue, renewLiveConnection, type ListenToValue } from './liveDatabase'
import { answerIdOf, isSoundReply, messagesOf, reactionsOf, visibleItems } from './messageOrder'

const READY_LIMIT_MS = 10_000
/** An answer that takes longer tells in between what the companion is doing. */
const SILENCE_LIMIT_MS = 60_000
/** By then, the connection itself may have died, with the answer on its way. */
const RENEWAL_MS = 30_000
const WORKING_STATES = ['queued', 'reading', 'thinking', 'typing']

/**
 * What the service had last told of its work when it fell silent. It outlasts the page, which would
 * otherwise wait for the same answer at each visit.
 */
const abandonedState = ref('')
/** The service's latest sign of life, which a later visit of the page does not take for a new one. */
const lastSign = { state: '', at: 0 }

/** One conversation as the realtime database tells it, and the answer that is awaited in it. */
export function useLiveSession(
  events: CompanionEvents,
  listen: ListenToValue = listenToLiveValue,
  renewConnection: () => unknown = renewLiveConnection,
) {
  const liveMessages = shallowRef<ZuzoMessage[]>([])
  /** Shown by this page alone: failures on the daily allowance, and what a silent connection owes. */
  const localMessages = shallowRef<ZuzoMessage[]>([])
  /** Not taken for lack of allowance. The composer keeps it, and the next attempt takes its place here. */
  const refusedMessage = shallowRef<ZuzoMessage>()
  const liveReactions = shallowRef<ZuzoReaction[]>([])
  const conversationMetadata = shallowRef<ZuzoConversationMetadata>()
  const messagesReady = ref(false)
  const metadataReady = ref(false)
  const liveError = shallowRef<Error>()
  const pendingReplyId = ref('')
  let silence: ReturnType<typeof setTimeout> | undefined
  const arrivals = createArrivals()
  const closers = new Set<() => void>()

  const ready = computed(
    () => messagesReady.value && metadataReady.value && !!conversationMetadata.value,
  )
  const sessionVersion = computed(() => conversationMetadata.value?.sessionVersion)
  // Busy by an active message or by a working status. The whole metadata is compared with the
  // abandoned state, so after a timeout any change in it, even of the activity alone, makes the
  // companion count as busy again.
  const companionBusy = computed(() => {
    const { activeMessageId, status = '' } = conversationMetadata.value ?? {}
    const isBusy = !!activeMessageId || WORKING_STATES.includes(status)
    return isBusy && JSON.stringify(conversationMetadata.value) !== abandonedState.value
  })
  const working = computed(() => companionBusy.value || !!pendingReplyId.value)
  const visibleMessages = computed(() =>
    visibleItems(
      [
        ...liveMessages.value,
        ...unlistedMessages(),
        ...(refusedMessage.value ? [refusedMessage.value] : []),
        ...liveReactions.value,
      ],
      sessionVersion.value,
    ),
  )
  const reportableReply = computed(() =>
    visibleMessages.value.filter(isSoundReply).findLast(({ text }) => text.trim()),
  )

  const hasMessage = (id: string) => liveMessages.value.some((message) => message.id === id)
  // A local message gives way as soon as the live list holds one with the same id, so it is not
  // shown twice.
  const unlistedMessages = () => localMessages.value.filter(({ id }) => !hasMessage(id))

  function settlePendingReply() {
    const id = pendingReplyId.value
    if (!id) return
    const sent = [...liveMessages.value, ...localMessages.value].find((item) => item.id === id)
    // An error counts as final only once the service has moved on from the message. While
    // activeMessageId still names it, the waiting goes on.
    const failed = sent?.status === 'error' && conversationMetadata.value?.activeMessageId !== id
    if (!failed && !hasMessage(answerIdOf(id))) return
    endWaiting(id)
  }

  function endWaiting(id: string) {
    // Cleared before the event, so listeners already find nothing pending.
    pendingReplyId.value = ''
    events.emit('replySettled', id)
  }

  /** The user can go on, and an answer that comes after all is still shown. */
  function stopWaiting() {
    if (pendingReplyId.value) endWaiting(pendingReplyId.value)
    // Must follow endWaiting: clearing pendingReplyId runs watchSilence at once, which sets a new
    // timer if the companion still counts as busy.
    clearTimeout(silence)
    abandonedState.value = JSON.stringify(conversationMetadata.value)
    errorNotice(t('zuzo.errors.messageIncomplete'))
  }

  // The second half of the wait: 60 - 30 leaves 30 seconds for the renewed connection to bring
  // something. A sign of life replaces this timer through watchSilence.
  function lookAgain() {
    silence = setTimeout(stopWaiting, SILENCE_LIMIT_MS - RENEWAL_MS)
    renewConnection()
  }

  function watchSilence() {
    clearTimeout(silence)
    if (!working.value) return
    // Counted from the shared last sign, not from now. After 20 seconds of silence lookAgain is
    // due in 10; after 45, stopWaiting is due in 15, with no renewal in between. Past 60 the delay
    // is negative and the timer fires as soon as it can.
    const silentFor = Date.now() - lastSign.at
    silence =
      silentFor < RENEWAL_MS
        ? setTimeout(lookAgain, RENEWAL_MS - silentFor)
        : setTimeout(stopWaiting, SILENCE_LIMIT_MS - silentFor)
  }

  function noteSignOfLife() {
    lastSign.at = Date.now()
    watchSilence()
  }

  function noteState() {
    const state = JSON.stringify(conversationMetadata.value)
    // Metadata that only repeats the last state is no sign of life: the timer is set again, but
    // from the old time.
    if (!state || state === lastSign.state) return watchSilence()
    lastSign.state = state
    noteSignOfLife()
  }

  function awaitAnswerTo(messageId: string) {
    pendingReplyId.value = messageId
    // The answer may have arrived before the caller got here, and then no further snapshot need
    // come to settle it.
    settlePendingReply()
  }

  function addLocalMessage(message: ZuzoMessage) {
    if (localMessages.value.some(({ id }) => id === message.id)) return
    localMessages.value = [...localMessages.value, message]
  }

  function forgetMessages() {
    liveMessages.value = []
    localMessages.value = []
    refusedMessage.value = undefined
    liveReactions.value = []
    // Dropped without replySettled; listeners learn of it through repliesForgotten.
    pendingReplyId.value = ''
    arrivals.forget()
    events.emit('repliesForgotten')
  }

  function takeMessages(snapshot: unknown) {
    const all = messagesOf(snapshot)
    // Errors on the daily allowance move to the local messages, so they stay visible when a later
    // snapshot no longer has them.
    all.filter(isTokenLimitError).forEach(addLocalMessage)
    // Read before it is set: the first snapshot tells only what was already there and does not
    // count as a sign of life.
    if (messagesReady.value) noteSignOfLife()
    messagesReady.value = true
    const messages = all.filter((message) => !isTokenLimitError(message))
    const { voices, replies, opensChat } = arrivals.take(messages)
    // These events go out before liveMessages changes, so their listeners still see the former
    // list; messagesChanged comes after it.
    for (const message of voices) events.emit('voiceArrived', message)
    for (const message of replies) events.emit('replyArrived', message)
    if (replies.length > 0) events.emit('repliesAnnounced', { opensChat })
    liveMessages.value = messages
    events.emit('messagesChanged')
    // Needs the new liveMessages, in which it looks for the answer.
    settlePendingReply()
  }

  function takeMetadata(snapshot: unknown) {
    const previous = conversationMetadata.value
    const next = normalizeZuzoMetadata(snapshot)
    metadataReady.value = true
    // Only the loss of a known version counts. Going from none to "b" is the first reading and
    // keeps the messages; going from "a" to "b", or from "a" to none, forgets them.
    if (previous?.sessionVersion && previous.sessionVersion !== next?.sessionVersion) {
      forgetMessages()
      events.emit('sessionReplaced')
      successNotice(t('zuzo.notices.sessionWasReset'))
    }
    conversationMetadata.value = next
    // With no previous metadata any revision differs, so the event also comes with the first
    // reading after opening.
    if (next?.rewardRevision !== undefined && next.rewardRevision !== previous?.rewardRevision) {
      events.emit('rewardsWaiting')
    }
    // The active message may have changed, which can turn an error already received into a final
    // one.
    settlePendingReply()
  }

  // Makes the failure handler of a listener. The error stays until the session is closed, and it
  // rejects whoever waits for the session.
  const failWith = (readiness: typeof messagesReady, text: MessageKey) => () => {
    readiness.value = false
    liveError.value = new Error(t(text))
    errorNotice(t(text))
  }

  function openLiveSession(livePath: string) {
    closeLiveSession()
    const stops = [
      listen(
        `${livePath}/messages`,
        takeMessages,
        failWith(messagesReady, 'zuzo.errors.liveMessagesUnavailable'),
      ),
      listen(
        `${livePath}/reactions`,
        (snapshot) => (liveReactions.value = reactionsOf(snapshot)),
        () => errorNotice(t('zuzo.errors.liveReactionsUnavailable')),
      ),
      listen(
        `${livePath}/metadata`,
        takeMetadata,
        failWith(metadataReady, 'zuzo.errors.liveStatusUnavailable'),
      ),
    ]
    for (const stop of stops) closers.add(stop)
  }

  function closeLiveSession() {
    // Waiting callers are in this set too and are rejected here, before the state is cleared. Each
    // removes itself while the loop runs, which a Set allows.
    for (const close of closers) close()
    closers.clear()
    messagesReady.value = false
    metadataReady.value = false
    liveError.value = undefined
    conversationMetadata.value = undefined
    forgetMessages()
    events.emit('liveSessionClosed')
  }

  /** Rejects when a listener fails, when the session is closed and when it takes too long. */
  function waitForLiveSession(): Promise<void> {
    return new Promise((resolve, reject) => {
      const giveUp = (text: MessageKey) => () => finish(new Error(t(text)))
      const onClose = giveUp('zuzo.errors.selectedDriveChanged')
      const timer = setTimeout(giveUp('zuzo.errors.liveChatNotReady'), READY_LIMIT_MS)
      const stopWatching = watch([ready, liveError], check)
      closers.add(onClose)
      // The watcher reports only changes, so a session that is ready or has failed already must be
      // checked here. It comes last because finish uses the timer and the watcher.
      check()

      function check() {
        // A failure wins over readiness: finish rejects if liveError holds something and resolves
        // otherwise.
        if (ready.value || liveError.value) finish(liveError.value)
      }

      function finish(error?: Error) {
        clearTimeout(timer)
        stopWatching()
        closers.delete(onClose)
        if (error) reject(error)
        else resolve()
      }
    })
  }

  // Both watchers run within the assignment itself. The order of steps in stopWaiting relies on
  // that.
  watch(conversationMetadata, noteState, { flush: 'sync' })
  // A newly awaited message counts as a sign of life, so it gets the full limit even if the
  // metadata has long been still.
  watch(pendingReplyId, (id) => (id ? noteSignOfLife() : watchSilence()), { flush: 'sync' })
  onScopeDispose(() => {
    closeLiveSession()
    // The timer does not belong to the scope and could otherwise still show its error after
    // disposal.
    clearTimeout(silence)
  })

  return reactive({
    liveMessages,
    visibleMessages,
    refusedMessage,
    reportableReply,
    conversationMetadata,
    sessionVersion,
    ready,
    companionBusy,
    pendingReplyId,
    /** The companion is at work, or an answer is awaited. */
    working,
    hasMessage,
    awaitAnswerTo,
    silenceAnswerTo: arrivals.silenceAnswerTo,
    addLocalMessage,
    forgetMessages,
    openLiveSession,
    closeLiveSession,
    waitForLiveSession,
  })
}

export type ZuzoLiveSession = ReturnType<typeof useLiveSession>
