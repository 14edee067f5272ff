import { postAsUser } from '../core/functionsClient'
import { companionLocale } from '../core/locale'

const PATH = '/user/tokens'

type GemCall = 'rewards/get' | 'rewards/claim' | 'rewards/pending' | 'transactions'

const withCompanionLocale = (body: object) => ({ ...body, locale: companionLocale() })

export function callGems(call: GemCall, body: object = {}) {
  return postAsUser(`${PATH}/${call}`, withCompanionLocale(body))
}

export function requestPurchase(totemId: string) {
  return postAsUser(`${PATH}/totems/purchase`, { totemId, operationId: crypto.randomUUID() })
}
