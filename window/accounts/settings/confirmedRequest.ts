import { z } from '@shared/zodWithoutEval'
import { http } from '@window/services/remote/http'
import { accountService } from '../accountService'
import { FUNCTIONS_PATHS } from '../clients/paths'
import { callFunctions, logFailure } from '../clients/requests'

/** Asks for something that cannot be undone, and answers whether the service has done it. */
export async function confirmedRequest(name: 'deleteUser' | 'clearZuzoMemory'): Promise<boolean> {
  await accountService.refreshIdTokenIfExpired()
  const done = z.object({ status: z.literal('ok') })
  const request = callFunctions(http, FUNCTIONS_PATHS[name], done, { proceed: 'yes' })
  return !!(await request.catch(logFailure))
}
