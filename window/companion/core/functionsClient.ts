import type { z } from '@shared/zodWithoutEval'
import { accountService } from '@window/accounts/accountService'
import { config } from '@window/services/config'
import { t } from '@window/services/i18n'
import { callService, HttpClient, type ServiceCall } from '@window/services/remote/http'

const catalogueClient = new HttpClient({ timeout: 15_000 })
/** What is never answered would hold up the page, or every later change of the room. */
const userClient = new HttpClient({ timeout: 30_000 })

const addressOf = (path: string) => config.zuzoFunctionsBaseUrl + path

async function withToken(call: ServiceCall): Promise<ServiceCall> {
  const token = await accountService.currentUser?.getIdToken()
  if (!token) throw new Error(t('zuzo.errors.authRequired'))
  return { ...call, client: userClient, headers: { Authorization: `Bearer ${token}` } }
}

/** The catalogues are public, and are read without a token. */
export function callCatalogue<Reply>(
  path: string,
  schema: z.ZodType<Reply>,
  call: ServiceCall = {},
): Promise<Reply> {
  const method = call.body ? 'POST' : 'GET'
  return callService(addressOf(path), schema, { method, ...call, client: catalogueClient })
}

export async function callAsUser<Reply>(
  path: string,
  schema: z.ZodType<Reply>,
  call: ServiceCall = {},
): Promise<Reply> {
  const body = call.method === 'GET' ? undefined : {}
  return callService(addressOf(path), schema, await withToken({ body, ...call }))
}

/** For calls that belong together, or had to wait: they all reach the account of `uid`, or none does. */
export async function callerFor(uid: string) {
  const user = accountService.currentUser
  if (user?.uid !== uid) throw new Error(t('zuzo.errors.authRequired'))
  const headers = { Authorization: `Bearer ${await user.getIdToken()}` }
  return <Reply>(path: string, schema: z.ZodType<Reply>, body: object) =>
    callService(addressOf(path), schema, { client: userClient, headers, body })
}
