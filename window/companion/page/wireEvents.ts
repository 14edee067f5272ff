import type { Companion } from './createCompanion'

function wireConversation(companion: Companion) {
  const { events, conversation, previews, draft, sending, reactions, reset } = companion
  const { weather, activity, layout, replySound } = companion

  events.on('interrupted', () => {
    sending.abandon()
    reactions.abandon()
    draft.abandon()
  })
  events.on('reloading', () => {
    reset.abandon()
    weather.forget()
  })
  events.on('userLoaded', weather.refreshWeatherQuietly)
  events.on('driveSelected', ({ uid, driveId }) => draft.belongTo(uid, driveId))
  events.on('conversationReset', draft.clearComposer)
  events.on('sessionReplaced', () => {
    previews.forget()
    draft.clearComposer()
  })
  events.on('liveSessionClosed', activity.clear)
  events.on('messagesChanged', sending.adoptDeliveredMessage)
  events.on('replySettled', conversation.usage.refreshUsage)
  events.on('repliesAnnounced', ({ opensChat }) => {
    if (opensChat) layout.setChatOpen(true)
    void replySound.play()
  })
  events.on('reactionPressed', () => layout.setChatOpen(true))
  events.on('chatToggled', reactions.closeMenu)
  events.on('pageShown', () => {
    layout.scheduleStageLayout()
    events.emit('scrollToEnd')
    void conversation.usage.refreshWhenStale()
  })
}

/** Who hears what. */
export function wireEvents(companion: Companion): void {
  wireConversation(companion)
}
