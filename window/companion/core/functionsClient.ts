import { accountService } from '@window/accounts/accountService'
import { config } from '@window/services/config'
import { HttpClient, type RequestOptions } from '@window/services/http'
import { t } from '@window/services/i18n'
import { fieldsOf, type Fields } from './checks'

// Each call gives the reply's unchecked fields, and rejects with an `HttpError` unless it is a 2xx.

const catalogueClient = new HttpClient({ timeout: 15_000 })
const userClient = new HttpClient()

const addressOf = (path: string) => config.zuzoFunctionsBaseUrl + path

async function withToken(options: RequestOptions): Promise<RequestOptions> {
  const token = await accountService.currentUser?.getIdToken()
  if (!token) throw new Error(t('zuzo.errors.authRequired'))
  return { ...options, headers: { Authorization: `Bearer ${token}` } }
}

/** The catalogues are public, and are read without a token. */
export async function getCatalogue(path: string, query?: RequestOptions['query']): Promise<Fields> {
  return fieldsOf(await catalogueClient.get(addressOf(path), { query }))
}

export async function postCatalogue(path: string, body: object): Promise<Fields> {
  return fieldsOf(await catalogueClient.post(addressOf(path), body))
}

export async function getAsUser(path: string, options: RequestOptions = {}): Promise<Fields> {
  return fieldsOf(await userClient.get(addressOf(path), await withToken(options)))
}

export async function postAsUser(
  path: string,
  body: object = {},
  options: RequestOptions = {},
): Promise<Fields> {
  return fieldsOf(await userClient.post(addressOf(path), body, await withToken(options)))
}

/** For a call that waits its turn. The token is taken now, since the user may change meanwhile. */
export function preparePostAsUser(path: string, body: object): () => Promise<Fields> {
  const options = withToken({})
  // A failure belongs to the call, and is reported when it is made.
  options.catch(() => {})
  return async () => fieldsOf(await userClient.post(addressOf(path), body, await options))
}
