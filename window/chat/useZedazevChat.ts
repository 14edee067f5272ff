/*
 * Holds the window's one chat conversation and carries questions, consent and reports to the
 * service. A question adds a row of its own and a loading row, which the reply or the failure then
 * fills in. Each request first captures the current conversation, and a reset or a change of
 * journal or user makes that capture stale, so that late replies touch nothing. The text in the
 * field is kept apart from the conversation and outlives a reset.
 */
import { createGlobalState, until } from '@vueuse/core'
import { logFailure, refusalOf } from '@window/accounts/clients/requests'
import { signedInClient } from '@window/accounts/remote/remoteDrive'
import { createCounter } from '@window/companion/core/scope'
import { AppEvent, bus } from '@window/services/bus'
import { db } from '@window/services/database'
import { t } from '@window/services/i18n'
import { useMainStore } from '@window/services/mainStore'
import { useLiveQuery } from '@window/services/useLiveQuery'
import { computed, onScopeDispose, reactive, ref, toRefs, watch } from 'vue'
import {
  AGREEMENT_FAILURES,
  askFailure,
  greeting,
  newlyCited,
  newMessage,
  type MessageContent,
} from './chatMessages'
import { inOneLine, keepQuestion } from './keptQuestion'
import { agreeZedazevTerms, askZedazev, reportZedazevReply, type ChatMemory } from './zedazevClient'

const AGENT = 'vanilla'
/**
 * Counts every row, the greeting and notices included. It bars the next question rather than
 * capping the list: one asked at 9 rows leads to at least 11.
 */
const ROW_LIMIT = 10

/**
 * Built anew for each reset, so that no array, set or memory is shared with the conversation
 * before.
 */
function freshConversation() {
  return {
    messages: [greeting()],
    lastQuestion: '',
    /** Also after a failure. */
    unanswered: '',
    memory: {} as ChatMemory,
    usedAgreements: new Set<string>(),
    busy: false,
    agreeing: false,
    reporting: false,
  }
}

function closeViewer() {
  bus.emit(AppEvent.OPEN_TIMELINE, { entryId: null, mediaFileId: null })
}

/** Whatever returns after the conversation was reset is dropped. */
export function createZedazevChat() {
  const store = useMainStore()
  // Null until the first read, which `sendZedazevQuestion` tells apart from an empty list.
  const accounts = useLiveQuery(() => db.linkedAccounts.toArray(), null)
  const journal = computed(() =>
    accounts.value?.find(
      ({ linkedAccountId }) => linkedAccountId === store.selectedLinkedAccountId,
    ),
  )
  const syncDriveId = computed(() => journal.value?.id ?? '')
  const state = reactive(freshConversation())
  /** Not sent yet, and so no part of any conversation. */
  const question = ref('')
  const isFull = computed(() => state.messages.length >= ROW_LIMIT)
  const conversation = createCounter()

  function say(content: MessageContent) {
    // Callers change the row after it is pushed, and only changes made through the reactive proxy
    // are noticed by the view.
    const row = reactive(newMessage('client', content))
    state.messages.push(row)
    return row
  }

  async function ask(question: string): Promise<void> {
    const isCurrent = conversation.capture()
    // Taken before the first await, so that the request keeps to the journal and memory it was
    // asked with.
    const [driveId, memory] = [syncDriveId.value, state.memory]
    state.messages.push(newMessage('user', { message: question }))
    Object.assign(state, { busy: true, unanswered: question })
    const row = say({ message: '', loading: true })
    try {
      const reply = await askZedazev(await signedInClient(), AGENT, driveId, question, memory)
      // Leaves `busy` alone too, since it now belongs to the new conversation, which may have a
      // request of its own.
      if (!isCurrent()) return
      const { answer, citedEntryIds, ...nextMemory } = reply
      // Skipped on a failure, so the old memory serves the next question and the unanswered one
      // can still return to the field.
      Object.assign(state, { memory: nextMemory, unanswered: '' })
      row.message = answer || t('zedazev.errorGeneric')
      const entryIds = answer ? newlyCited(citedEntryIds, state.messages) : []
      if (entryIds.length > 0) say({ message: t('zedazev.mentionedEntries'), entryIds })
    } catch (error) {
      if (!isCurrent()) return
      Object.assign(row, askFailure(refusalOf(error)))
    }
    Object.assign(row, { loading: false, timestamp: Date.now() })
    state.busy = false
  }

  async function sendZedazevQuestion(): Promise<void> {
    // The first question may be typed before the journals are read, and Enter be pressed twice.
    if (store.user && !accounts.value) {
      await until(accounts).toBeTruthy()
      // A second press waits here as well. The first has by then taken the question and emptied
      // the field, so this one stops.
      if (!question.value) return
    }
    if (!store.user) {
      say({ message: t('zedazev.errorSignIn'), action: { name: 'signIn' } })
    } else if (journal.value?.src !== 'sync') {
      say({ message: t('zedazev.errorUnsupportedDrive'), action: { name: 'linkedAccount' } })
    } else {
      // Kept so that `confirmZedazevTerms` can ask it again once the terms are accepted.
      state.lastQuestion = question.value
      question.value = ''
      await ask(state.lastQuestion)
    }
  }

  async function confirmZedazevTerms(rowId: string): Promise<void> {
    const isCurrent = conversation.capture()
    const driveId = syncDriveId.value
    Object.assign(state, { busy: true, agreeing: true })
    let accepted = false
    try {
      await agreeZedazevTerms(await signedInClient(), driveId)
      accepted = true
    } catch (error) {
      const explanation = AGREEMENT_FAILURES.get(refusalOf(error))
      if (explanation && isCurrent()) say({ message: t(explanation) })
    }
    if (!isCurrent()) return
    Object.assign(state, { busy: false, agreeing: false })
    state.usedAgreements.add(rowId)
    // `ask` sets `busy` again before its first await, so there is no moment in between at which
    // another question could be sent.
    if (accepted) await ask(state.lastQuestion)
  }

  async function reportZedazevConversation(): Promise<void> {
    const isCurrent = conversation.capture()
    const [driveId, memory] = [syncDriveId.value, state.memory]
    // The memory is empty until the first answer, so before that there is nothing to report.
    if (state.reporting || !driveId || !memory.encryptedPastQueries || !memory.pastQueriesHash)
      return
    state.reporting = true
    try {
      await reportZedazevReply(await signedInClient(), driveId, memory)
      bus.emit(AppEvent.SHOW_APP_WHISPER, {
        type: 'error',
        messageKey: 'zedazev.reportInappropriateReplySent',
      })
      // The fresh state also clears `reporting`, which is why only the failure does so itself.
      if (isCurrent()) resetZedazevConversation()
    } catch (error) {
      logFailure(error)
      bus.emit(AppEvent.SHOW_APP_WHISPER, { messageKey: 'zedazev.errorGeneric' })
      if (isCurrent()) state.reporting = false
    }
  }

  function forget(): void {
    conversation.next()
    // Assigns into the same object, because the refs handed out by `toRefs` are bound to it.
    Object.assign(state, freshConversation())
  }

  // Unlike a change of journal, this drops the unanswered question.
  function resetZedazevConversation(): void {
    forget()
    closeViewer()
  }

  // A string, so that a new read of the same journals does not count as a change.
  const owner = () => `${store.user?.uid} ${journal.value?.linkedAccountId}`
  function changeJournal(): void {
    // Must come before `forget`, which empties `unanswered`.
    question.value = inOneLine(state.unanswered, question.value)
    forget()
  }
  // Runs at the moment of the change. With a deferred flush, a reply could arrive in between and
  // still pass as current.
  watch(owner, changeJournal, { flush: 'sync' })
  // Runs after the synchronous watcher above, and so also clears the question which that one has
  // just put back. Signing in from nobody keeps the text, as there is no previous user.
  watch(
    () => store.user?.uid,
    (_, previous) => previous && (question.value = ''),
  )
  // Makes replies still under way stale when the scope ends.
  onScopeDispose(conversation.next)

  return reactive({
    ...toRefs(state),
    question,
    owner,
    isFull,
    syncDriveId,
    canAsk: computed(() => !state.busy && !isFull.value),
    sendZedazevQuestion,
    confirmZedazevTerms,
    reportZedazevConversation,
    resetZedazevConversation,
  })
}

export type ZedazevChat = ReturnType<typeof createZedazevChat>

/** The conversation outlasts the page, but not the window: it is stored nowhere. */
const chatOfWindow = createGlobalState(() => {
  const chat = createZedazevChat()
  // Not awaited: a kept question may arrive after typing has begun, and is then put in front of
  // the new text.
  void keepQuestion(chat)
  return chat
})

export function useZedazevChat(): ZedazevChat {
  const chat = chatOfWindow()
  // Belongs to the calling component rather than to the shared chat, so it stops with the page.
  watch(chat.owner, closeViewer)
  return chat
}
