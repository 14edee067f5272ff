// What the functions service keeps for each linked journal: two tokens and a reminder.
import { accountService } from '@window/accounts/accountService'
import { FUNCTIONS_PATHS } from '@window/accounts/clients/paths'
import { expectOk, postToFunctions } from '@window/accounts/clients/requests'
import { http } from '@window/services/http'
import type { CloudAccount } from '@window/services/sessionState'

export type CloudSetting =
  'enableEmailToken' | 'enableZapierToken' | 'setUpReminder' | 'verifyReminder'

/** Gives the journal's record as it is now, once the user's clouds have been read again. */
export async function changeCloudSetting(
  setting: CloudSetting,
  linkedAccountId: string,
  fields: object,
): Promise<CloudAccount> {
  const body = { linkedAccountId, ...fields }
  const { data } = expectOk(
    await postToFunctions<CloudAccount>(http, FUNCTIONS_PATHS[setting], body),
  )
  if (!data) throw new Error('The service did not confirm the change')
  await accountService.fetchUserClouds()
  return data
}
