/*
 * Derives from the page's state which controls are enabled. The doing() snapshot is combined with
 * the conversation, the live session and the draft into two broad states, page busy and composer
 * busy. The single gates build on these and add their own conditions, so a new kind of work has to
 * be added to each list it should block.
 */
import { computed, reactive } from 'vue'
import { isSoundReply } from '../conversation/messageOrder'
import type { Conversation } from '../conversation/useConversation'
import type { ZuzoLiveSession } from '../conversation/useLiveSession'
import type { Draft } from '../composer/useDraft'

/** What the page's features are doing. */
interface Doing {
  /** The mascot catalogue or the preferences. */
  loading: boolean
  sending: boolean
  /**
   * Separate from sending, so that a send without attachments leaves attaching open.
   */
  sendHoldsAttachments: boolean
  reacting: boolean
  resetting: boolean
  reporting: boolean
  recording: boolean
  cameraOpen: boolean
  takingPhoto: boolean
  speaking: boolean
}

interface Dependencies {
  conversation: Conversation
  live: ZuzoLiveSession
  draft: Draft
  /**
   * A function, so that modules built after or around the gates are read when needed.
   */
  doing: () => Doing
}

export interface Gates {
  pageBusy: boolean
  canSend: boolean
  canAttach: boolean
  canRecord: boolean
  canReact: boolean
  canReport: boolean
  canReset: boolean
  showsStarterPrompts: boolean
  /** The id of the reply that can be read aloud, if there is one. */
  readAloudCandidate: string | undefined
}

/** Which controls are enabled. Everything here is derived. */
export function useGates({ conversation, live, draft, doing }: Dependencies): Gates {
  // One computed snapshot serves all gates; it is made again when something read in doing()
  // changes.
  const now = computed(doing)
  const any = (...names: (keyof Doing)[]) => names.some((name) => now.value[name])

  const pageBusy = computed(() => conversation.loadingConversation || any('loading'))
  // Covers what blocks writing a message. Recording is missing here on purpose of canRecord, which
  // shares this state; canSend checks for it separately.
  const composerBusy = computed(
    () =>
      conversation.loadingConversation ||
      live.working ||
      draft.preparing ||
      any('sending', 'reacting', 'takingPhoto', 'cameraOpen', 'resetting'),
  )
  // Plain functions are enough here: called inside a computed value, what they read is still
  // tracked.
  const inDrive = () => conversation.driveUsable && !pageBusy.value
  const takesMessage = () => inDrive() && conversation.liveSessionReady && !composerBusy.value

  // reactive() unwraps the computed values, so callers read plain booleans. The gates differ with
  // reason: attaching stays possible while the companion works, whereas sending, recording and
  // reacting do not, and a reset is possible even when the drive is unusable.
  return reactive({
    pageBusy,
    canSend: computed(() => takesMessage() && !draft.isEmpty && !draft.excess && !any('recording')),
    canAttach: computed(
      () =>
        inDrive() &&
        !draft.isFull &&
        !draft.preparing &&
        !any('sendHoldsAttachments', 'reacting', 'resetting') &&
        !any('takingPhoto', 'cameraOpen', 'recording'),
    ),
    canRecord: computed(() => takesMessage() && !draft.isFull && !any('speaking')),
    canReact: computed(
      () =>
        inDrive() &&
        !live.working &&
        !any('sending', 'reacting', 'resetting', 'cameraOpen', 'recording'),
    ),
    canReport: computed(
      () => !!live.reportableReply && !conversation.loadingConversation && !any('reporting'),
    ),
    canReset: computed(() => !conversation.loadingConversation && !any('resetting')),
    showsStarterPrompts: computed(
      () =>
        conversation.liveSessionReady &&
        live.visibleMessages.length === 0 &&
        !live.pendingReplyId &&
        !draft.composerText &&
        draft.isEmpty,
    ),
    readAloudCandidate: computed(() => {
      // While a reply is pending or something is being sent, the last message is about to change.
      if (live.pendingReplyId || any('sending', 'reacting')) return undefined
      const last = live.visibleMessages.at(-1)
      // Only the very last message qualifies, and only with a voice address: an older reply is not
      // offered when the user wrote last.
      return isSoundReply(last) && last.voice?.url ? last.id : undefined
    }),
  })
}
