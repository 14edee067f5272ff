/*
 * Holds the selected drive and its one conversation. A reload clears the old state, loads the
 * user, selects the drive and follows the latest conversation, while `initiate` starts a new one;
 * both ways end in `follow`, which checks the path, loads the previews and opens the live session.
 * Since the drive can change during any wait, the steps ask an `isCurrent` check before they touch
 * the state again. The context last known to the service is remembered here, so that a reply can
 * carry just the changes.
 */
import { t } from '@window/services/i18n'
import { computed, onScopeDispose, reactive, ref } from 'vue'
import { fieldsOf, ID_PATTERN, listOf, textOf, type Fields } from '../core/checks'
import type { CompanionEvents } from '../core/events'
import { errorNotice } from '../core/notices'
import type { IsCurrent, Scope } from '../core/scope'
import type { Drive } from '../core/useDrive'
import { changedContextFields, rememberSentContext, type ZuzoConversationContext } from './context'
import { sendConversationRequest } from './conversationClient'
import { describeServiceError } from './errorTexts'
import type { ConversationBodies, ZuzoConversationOp } from './requests'
import type { SentPreviews } from './sentPreviews'
import type { ZuzoLiveSession } from './useLiveSession'
import { useUsage } from './useUsage'

interface Dependencies {
  scope: Scope
  events: CompanionEvents
  drive: Drive
  live: ZuzoLiveSession
  previews: SentPreviews
  buildContext: () => ZuzoConversationContext
  /** Reads the user's clouds and preferences. */
  loadUser: (isCurrent: IsCurrent) => Promise<unknown>
}

/** Finds, starts and leaves the one conversation that the page holds. */
export function useConversation(dependencies: Dependencies) {
  const { scope, events, drive, live, previews, buildContext, loadUser } = dependencies
  const selectedDriveId = ref('')
  const conversationId = ref('')
  const loadingConversation = ref(false)
  // Undefined until a conversation is followed, and again after a reload; all fields of the
  // context that have a value then count as changed.
  let rememberedContext: Fields | undefined
  /** Whether there may be a conversation that the service failed to tell of. */
  let mayBeMissed = false

  const driveUsable = computed(() => !drive.driveIssue && !!selectedDriveId.value)
  // Without a conversation there is nothing to wait for, so this is true.
  const liveSessionReady = computed(() => !conversationId.value || live.ready)

  const usage = useUsage(scope, () =>
    driveUsable.value
      ? sendConversationRequest(drive, selectedDriveId.value, 'usage', {})
      : undefined,
  )

  /** What has to wait for `earlier` still goes to the drive for which it was meant. */
  async function request<Op extends ZuzoConversationOp>(
    name: Op,
    body: ConversationBodies[Op],
    earlier?: Promise<unknown>,
  ) {
    // Both are taken before the wait, as a reload during it would change them. The copy is
    // shallow, which is enough for the fields that the client checks.
    const [driveThen, driveId] = [{ ...drive }, selectedDriveId.value]
    await earlier
    return sendConversationRequest(driveThen, driveId, name, body)
  }

  function rememberContext(fields: object) {
    rememberedContext = rememberSentContext({ ...fields })
  }

  /** The path comes from the service, and may lead only to this conversation of this drive. */
  async function follow(id: string | undefined, livePath: unknown, context: object) {
    const ownPath = `syncDrives/${selectedDriveId.value}/zedazevConversations/${id}`
    // Thrown before anything is set, so a wrong path leaves the page without a conversation.
    if (!id || livePath !== ownPath) throw new Error(t('zuzo.errors.chatPathMismatch'))
    rememberContext(context)
    // The previews and the live session come after the id, and the wait comes last: if it fails,
    // the conversation stays selected.
    conversationId.value = id
    previews.loadSentPreviews(selectedDriveId.value, id)
    live.openLiveSession(ownPath)
    await live.waitForLiveSession()
  }

  async function initiate(isCurrent: IsCurrent) {
    const context = buildContext()
    const reply = await request('initiate', { context })
    if (isCurrent()) await follow(textOf(reply.conversationId), reply.livePath, context)
  }

  async function followLatest(isCurrent: IsCurrent) {
    const { conversations } = await request('list', {})
    // The service's first entry is taken as the latest. An empty list yields no id, and the page
    // stays without a conversation, which is no error.
    const id = textOf(fieldsOf(listOf(conversations)[0]).id)
    if (!id || !isCurrent()) return
    const reply = await request('get', { conversationId: id })
    if (!isCurrent()) return
    const conversation = fieldsOf(reply.conversation)
    // An answer about another conversation is passed on without an id, so `follow` refuses it.
    await follow(conversation.id === id ? id : undefined, reply.livePath, conversation)
  }

  async function resumeLatestConversation(isCurrent: IsCurrent) {
    // Not awaited: the allowance must not hold up the conversation.
    void usage.refreshUsage()
    mayBeMissed = false
    // A failure is told but does not stop the page: it still reaches its phase and ends the
    // loading. The flag lets `followMissed` try again.
    await followLatest(isCurrent).catch((error: unknown) => {
      if (!isCurrent()) return
      mayBeMissed = true
      errorNotice(describeServiceError(error))
    })
    if (!isCurrent()) return
    showLatest()
    loadingConversation.value = false
  }

  function showLatest() {
    // The messages have to be there by now, because their number decides between a page with
    // history and a new one.
    events.emit('phaseReached', live.liveMessages.length > 0 ? 'existing' : 'new')
    events.emit('scrollToEnd')
  }

  /** In silence, and only until a message of the user opens the conversation. */
  async function followMissed() {
    if (!mayBeMissed || conversationId.value) return
    const isCurrent = scope.capture()
    // Lowered before the wait, so a second call meanwhile returns at once; a failure raises it
    // again for the next try.
    mayBeMissed = false
    try {
      // If the user's own message opens a conversation during the search, the one found late must
      // not replace it.
      await followLatest(() => isCurrent() && !conversationId.value)
      if (isCurrent() && conversationId.value) showLatest()
    } catch {
      if (isCurrent()) mayBeMissed = true
    }
  }

  // Ends the loading for a page that cannot have a conversation: no user, no usable drive or an id
  // that is no valid one.
  function stayOutside() {
    loadingConversation.value = false
    events.emit('phaseReached', 'new')
  }

  async function selectCompanionDrive(driveId: string) {
    if (!ID_PATTERN.test(driveId)) {
      errorNotice(t('zuzo.errors.invalidSyncDriveId'))
      return stayOutside()
    }
    selectedDriveId.value = driveId
    events.emit('driveSelected', { uid: drive.uid, driveId })
    // The check is captured after the drive is set, so it belongs to this selection.
    await resumeLatestConversation(scope.capture())
  }

  async function reloadCompanionSession() {
    events.emit('interrupted')
    events.emit('phaseReached', 'pending')
    // Comes before the clearing, so that the waits below have a check of their own for this
    // reload.
    const isCurrent = scope.drive.next()
    live.closeLiveSession()
    selectedDriveId.value = ''
    conversationId.value = ''
    rememberedContext = undefined
    previews.forget()
    usage.forget()
    events.emit('reloading')
    if (!drive.uid) return stayOutside()

    loadingConversation.value = true
    await loadUser(isCurrent).catch((error: unknown) => {
      // The reload goes on after this notice; the drive's own state then decides whether a
      // conversation can be looked for.
      if (isCurrent()) errorNotice(describeServiceError(error))
    })
    if (!isCurrent()) return
    events.emit('userLoaded')
    if (drive.driveIssue || !drive.selectedCloud) stayOutside()
    else await selectCompanionDrive(drive.selectedCloud.id.trim())
  }

  // Moves the scope on when the page goes, so that work still waiting does not act on it.
  onScopeDispose(scope.drive.next)

  return reactive({
    selectedDriveId,
    conversationId,
    loadingConversation,
    driveUsable,
    liveSessionReady,
    usage,
    request,
    initiate,
    reloadCompanionSession,
    followMissed,
    buildContext,
    rememberContext,
    contextChanges: () => changedContextFields(buildContext(), rememberedContext),
    // Fields that were sent replace the remembered ones, and the others stay: after sending only a
    // location, the remembered locale still holds.
    mergeContext: (sent?: object) => rememberContext({ ...rememberedContext, ...sent }),
  })
}

export type Conversation = ReturnType<typeof useConversation>
