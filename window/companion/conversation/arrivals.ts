import type { ZuzoMessage } from '../core/records'
import { answerIdOf } from './messageOrder'

/** Tells which replies of a snapshot are news. Those of the first snapshot are history. */
export function createArrivals() {
  const seenReplyIds = new Set<string>()
  // A voice can be added to a reply later, so it is tracked by itself.
  const voiceHandledIds = new Set<string>()
  let baselineTaken = false

  function takeUnseen(messages: ZuzoMessage[], seen: Set<string>): ZuzoMessage[] {
    const unseen = messages.filter(({ id }) => !seen.has(id))
    for (const { id } of unseen) seen.add(id)
    return baselineTaken ? unseen : []
  }

  function take(messages: ZuzoMessage[]) {
    const answers = messages.filter(({ role }) => role === 'assistant')
    const spoken = answers.filter(({ voice }) => voice?.url)
    const voices = takeUnseen(spoken, voiceHandledIds)
    const replies = takeUnseen(answers, seenReplyIds)
    baselineTaken = true
    const reactionAnswerIds = messages
      .filter(({ type }) => type === 'reaction')
      .map(({ id }) => answerIdOf(id))
    const opensChat = replies.some(({ id, voice }) => !voice && !reactionAnswerIds.includes(id))
    return { voices, replies, opensChat }
  }

  /** The answer to this message will not be spoken. */
  function silenceAnswerTo(messageId: string) {
    voiceHandledIds.add(answerIdOf(messageId))
  }

  function forget() {
    seenReplyIds.clear()
    voiceHandledIds.clear()
    baselineTaken = false
  }

  return { take, silenceAnswerTo, forget }
}
