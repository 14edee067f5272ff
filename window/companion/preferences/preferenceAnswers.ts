import { z } from '@shared/zodWithoutEval'
import { number, replyWith } from '@window/services/remote/replySchemas'

/** Only `exists` tells that there is no preference yet, so that a first one may be saved. */
export const loadAnswer = z.union([
  replyWith({ exists: z.literal(false) }),
  replyWith({
    exists: z.literal(true),
    preference: z.looseObject({ totems: z.looseObject({}).nullish() }),
  }),
])

export const saveAnswer = z.union([
  replyWith({ tokenBalance: number }),
  z.looseObject({ status: z.literal('ok') }),
])
