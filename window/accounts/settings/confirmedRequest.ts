import { http } from '@window/services/http'
import { accountService } from '../accountService'
import { FUNCTIONS_PATHS } from '../clients/paths'
import { logFailure, postToFunctions } from '../clients/requests'

/** Asks for something that cannot be undone, and answers whether the service has done it. */
export async function confirmedRequest(name: 'deleteUser' | 'clearZuzoMemory'): Promise<boolean> {
  await accountService.refreshIdTokenIfExpired()
  const request = postToFunctions(http, FUNCTIONS_PATHS[name], { proceed: 'yes' })
  return (await request.catch(logFailure))?.status === 'ok'
}
