/*
 * Sends the gem requests through `callAsUser`, pairing each path with the schema that its answer
 * has to match. Lists are checked here only for being arrays; their elements stay `unknown`, so
 * that one malformed record does not fail the whole answer and the caller can sort out the records
 * singly.
 */
import { z } from '@shared/zodWithoutEval'
import { replyWith } from '@window/services/remote/replySchemas'
import type { Fields } from '../core/checks'
import { callAsUser } from '../core/functionsClient'
import { companionLocale } from '../core/locale'

const PATH = '/user/tokens'

const list = z.array(z.unknown())
const ANSWERS = {
  'rewards/get': replyWith({ rewards: list }),
  'rewards/claim': replyWith({ claimed: z.boolean() }),
  'rewards/pending': replyWith({ rewards: list }),
  transactions: replyWith({ transactions: list }),
}
const purchaseAnswer = replyWith({ totemInventory: list })

const withCompanionLocale = (body: object) => ({ ...body, locale: companionLocale() })

export function callGems(call: keyof typeof ANSWERS, body: object = {}): Promise<Fields> {
  const answer: z.ZodType<Fields> = ANSWERS[call]
  return callAsUser(`${PATH}/${call}`, answer, { body: withCompanionLocale(body) })
}

/** The operation is the same when a purchase of unknown outcome is tried again. */
export function requestPurchase(totemId: string, operationId: string) {
  // Unlike the calls above, this body carries no locale.
  const body = { totemId, operationId }
  return callAsUser(`${PATH}/totems/purchase`, purchaseAnswer, { body })
}
