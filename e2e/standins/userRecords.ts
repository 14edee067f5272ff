/*
 * Answers the functions service's calls that read a user, clear the memory and delete the account.
 * The last two go ahead only if `proceed` is exactly `yes`.
 */
import { FUNCTIONS_PATHS } from '@window/accounts/clients/paths'
import { ok, refuse } from './frame/exchange'
import type { FunctionsService } from './functionsService'
import type { Users } from './users'

/** The functions service's calls on the user as a whole. */
export function routeUserRecords(functions: FunctionsService, users: Users): void {
  type Consent = { proceed?: string }
  // The same empty record for every user.
  functions.route(FUNCTIONS_PATHS.getUser, () => ok({}))
  functions.route<Consent>(FUNCTIONS_PATHS.clearZuzoMemory, (_, { proceed }) =>
    proceed === 'yes' ? ok() : refuse('not_confirmed'),
  )
  functions.route<Consent>(FUNCTIONS_PATHS.deleteUser, ({ uid }, { proceed }) => {
    if (proceed !== 'yes') refuse('not_confirmed')
    // Reached only once the request is confirmed, as `refuse` ends the call.
    users.all.delete(uid)
    return ok()
  })
}
