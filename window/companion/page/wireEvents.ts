/*
 * Subscribes the companion's parts to its events. One call goes through three groups,
 * conversation, mascot and room, and keeps no state of its own. Some events, such as `reloading`,
 * `userLoaded` and `chatToggled`, are heard in more than one group, so a change to what such an
 * event does may concern several functions here. Many handlers are handed over as bare methods:
 * they are read at wiring time and called without their object, so they must not rely on `this`.
 */
import type { Companion } from './createCompanion'

function wireConversation(companion: Companion) {
  const { events, conversation, previews, draft, sending, reactions, reset } = companion
  const { drive, weather, activity, layout, replySound } = companion

  events.on('interrupted', () => {
    sending.abandon()
    reactions.abandon()
    draft.abandon()
  })
  events.on('reloading', () => {
    draft.belongTo(drive.uid, drive.selectedCloud?.id.trim())
    reset.abandon()
    weather.forget()
  })
  events.on('userLoaded', weather.refreshWeatherQuietly)
  events.on('driveSelected', ({ uid, driveId }) => draft.belongTo(uid, driveId))
  events.on('conversationReset', sending.forget)
  // By another device.
  events.on('sessionReplaced', () => {
    previews.forget()
    sending.abandon()
    sending.forget()
  })
  events.on('liveSessionClosed', activity.clear)
  events.on('messagesChanged', sending.adoptDeliveredMessage)
  events.on('replySettled', sending.keepInSight)
  events.on('replySettled', conversation.usage.refreshUsage)
  // The sound plays whether or not the chat is opened, and nothing waits for it.
  events.on('repliesAnnounced', ({ opensChat }) => {
    if (opensChat) layout.setChatOpen(true)
    void replySound.play()
  })
  events.on('reactionPressed', () => layout.setChatOpen(true))
  events.on('photoTaken', () => layout.setChatOpen(true))
  events.on('chatToggled', reactions.closeMenu)
  events.on('pageShown', () => {
    layout.scheduleStageLayout()
    void conversation.usage.refreshWhenStale()
  })
}

function wireMascot(companion: Companion) {
  const { events, mascots, books, greeting, clips, speech, recorder, camera } = companion

  events.on('interrupted', () => {
    recorder.abandon()
    camera.closeCamera()
  })
  events.on('reloading', () => {
    mascots.activateMascot()
    books.startAfresh()
  })
  events.on('phaseReached', greeting.setConversationPhase)
  events.on('conversationReset', greeting.resetGreeting)
  events.on('phaseBegan', clips.restartMascotPlayback)
  events.on('repliesForgotten', speech.clearVoiceReplies)
  events.on('voiceArrived', speech.queueVoiceReply)
  events.on('replyArrived', clips.playMessageAction)
  // The active mascot is looked up at the press, not at wiring. Without one no clip is requested,
  // though the chat still opens through the other handler.
  events.on('reactionPressed', (key) => {
    if (mascots.active) clips.requestClip(mascots.active.playback.reactions[key])
  })
  events.on('chatToggled', camera.closeCamera)
  events.on('pageShown', clips.resumeMascotPlayback)
}

function wireRoom({ events, drive, preferences, rewards, celebration, editor }: Companion) {
  events.on('reloading', () => {
    editor.startAfresh()
    // An open editor stays open only if the drive has a user id; a closed one is not opened by
    // this.
    editor.open &&= !!drive.uid
    preferences.resetRoomState()
    rewards.clear()
  })
  events.on('userLoaded', () => {
    void celebration.fetchPendingRewards()
    void editor.prepareRoomEditor()
  })
  events.on('mascotsLoaded', () => void preferences.applyPendingPreference())
  events.on('rewardsWaiting', () => void celebration.fetchPendingRewards(true))
}

/** Who hears what. */
export function wireEvents(companion: Companion): void {
  wireConversation(companion)
  wireMascot(companion)
  wireRoom(companion)
}
