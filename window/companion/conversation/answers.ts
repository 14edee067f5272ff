/*
 * Holds, for each conversation operation, the schema of a good answer. `sendConversationRequest`
 * picks the schema by the operation's name and reads the reply through it, so an operation cannot
 * be added to the requests without an entry here.
 */
import { z } from '@shared/zodWithoutEval'
import { listOf, notRefused, number, replyWith } from '@window/services/remote/replySchemas'
import type { Fields } from '../core/checks'
import type { ZuzoConversationOp } from './requests'

const identifier = z.string().min(1)
/**
 * Whatever such an answer carries is dropped, and the caller gets an empty object.
 */
const noFields = notRefused.transform(() => ({}))

export const conversationAnswers: Record<ZuzoConversationOp, z.ZodType<Fields>> = {
  list: replyWith({ conversations: listOf(z.object({ id: identifier })) }),
  get: replyWith({ conversation: z.looseObject({ id: identifier }), livePath: identifier }),
  initiate: replyWith({ conversationId: identifier, livePath: identifier }),
  reply: replyWith({ messageId: identifier }),
  reaction: replyWith({}),
  reset: noFields,
  report: noFields,
  usage: replyWith({ limit: number, usedTokens: number, reservedTokens: number }),
}
