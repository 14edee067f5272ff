import { resumeDraft } from '@window/services/host/drafts'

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
  const unanswered = () => inOneLine(chat.unanswered, chat.question)
  const resume = (kept: { question: string } | null) => {
    chat.question = inOneLine(kept?.question ?? '', chat.question)
  }
  await resumeDraft('chat', resume, {
    changes: [unanswered],
    read: () => ({ question: unanswered() }),
    isUnsaved: () => !!unanswered(),
  })
}
