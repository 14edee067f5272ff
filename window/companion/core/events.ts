import type { Emitter } from 'mitt'
import type { ReactionKey, ZuzoMessage } from './records'

/** "new" is a conversation without messages, in which the mascot greets. */
export type ConversationPhase = 'pending' | 'new' | 'existing'

/** A module only emits these. Who listens is decided in one place, `page/wireEvents.ts`. */
export type EventPayloads = {
  /** The drive or the session is about to change: recordings end unsent, the camera closes. */
  interrupted: void
  /** The page starts afresh for the signed-in user. */
  reloading: void
  /** The user's preferences and clouds have been read. */
  userLoaded: void
  driveSelected: { uid: string; driveId: string }
  phaseReached: ConversationPhase
  /** The mascot starts afresh: with its greeting, if one is due. */
  phaseBegan: void
  /** A load of the whole mascot catalogue has ended, well or badly. */
  mascotsLoaded: void
  /** The user has reset the conversation. */
  conversationReset: void
  /** The service has started a new session of the conversation. */
  sessionReplaced: void
  liveSessionClosed: void
  /** The replies seen so far are forgotten, and none of them may still be spoken. */
  repliesForgotten: void
  messagesChanged: void
  replyArrived: ZuzoMessage
  voiceArrived: ZuzoMessage
  /** Once for all the new replies of a snapshot. */
  repliesAnnounced: { opensChat: boolean }
  /** With the id of the message whose answer is no longer awaited. */
  replySettled: string
  rewardsWaiting: void
  reactionPressed: ReactionKey
  photoTaken: void
  scrollToEnd: void
  chatToggled: void
  /** The window has become visible again. */
  pageShown: void
}

export type CompanionEvents = Emitter<EventPayloads>
