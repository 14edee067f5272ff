import { retrieveDraft, useKeptDraft } from '@window/services/host/drafts'
import { effectScope } from 'vue'

interface Questions {
  unanswered: string
  question: string
}

export const inOneLine = (...questions: string[]) =>
  questions.reduce((line, next) => (/\S$/.test(line) && next ? `${line} ${next}` : line + next), '')

/**
 * The conversation goes with the window, but not what its writer has yet to be answered: that stands in
 * the field of the next one.
 */
export async function keepQuestion(chat: Questions): Promise<void> {
  const kept = (await retrieveDraft('chat').catch(console.error)) as { question: string } | null
  chat.question = inOneLine(kept?.question ?? '', chat.question)
  const unanswered = () => inOneLine(chat.unanswered, chat.question)
  effectScope(true).run(() =>
    useKeptDraft('chat', {
      changes: [unanswered],
      read: () => ({ question: unanswered() }),
      isUnsaved: () => !!unanswered(),
    }),
  )
}
